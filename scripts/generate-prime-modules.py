#!/usr/bin/python3
"""Prints source/signal-analysis/fft/primeModules.h: the real transforms of small prime lengths as straight-line C++.

In the order of the powers of a primitive root, the real parts of a transform of length p are a cyclic correlation
of m = (p - 1) / 2 pair sums with cosines, and the imaginary parts a negacyclic one of pair differences with sines.
Winograd's algorithm reduces each modulo the cyclotomic factors of z^m - 1 or z^m + 1, evaluates the residues at a
few points and multiplies by constants. A correlation is symmetric, so the way back is the transpose of the way there.
"""
from collections import Counter
from itertools import combinations, product
from math import gcd
from operator import mul

from mpmath import cos, expjpi, fdot, matrix, mp, mpc, mpf, pi, sin

mp.dps = 40

PRIMES = (3, 5, 7, 11, 13, 17, 19, 29, 31, 37, 41, 43)
LARGEST_INLINED = 13

# Where a polynomial of 2 or 3 coefficients may be evaluated. A point is a fraction, so that infinity is one too.
# Polynomials have their lowest power first.
ZERO, ONE, MINUS_ONE, INFINITY = (0, 1), (1, 1), (-1, 1), (1, 0)
POINTS = {
    2: [(ZERO, INFINITY, last) for last in (ONE, MINUS_ONE)],
    3: [(ZERO, INFINITY, ONE, MINUS_ONE, last) for last in ((2, 1), (-2, 1), (1, 2), (-1, 2))],
}


def multiply(a, b):
    result = [0] * (len(a) + len(b) - 1)
    for i, x in enumerate(a):
        for j, y in enumerate(b):
            result[i + j] += x * y
    return result


def spread(a, size):
    """a(z^size)"""
    return [a[i // size] if i % size == 0 else 0 for i in range((len(a) - 1) * size + 1)]


def transpose(rows):
    return [list(column) for column in zip(*rows)]


def primitive_root(p):
    return next(g for g in range(2, p) if len({pow(g, t, p) for t in range(p)}) == p - 1)


def evaluation(points, size):
    return [[u**k * v**(size - 1 - k) for k in range(size)] for u, v in points]


def size_for(points):
    """The coefficients of two polynomials whose product these points determine."""
    return (len(points) + 1) // 2


def evaluations(nesting, degree):
    """The matrices that take a polynomial to its values, one for each level of the nesting."""
    steps = []
    outer, inner = 1, degree
    for points in nesting:
        size = size_for(points)
        inner //= size
        columns = list(product(range(outer), range(size), range(inner)))
        steps.append([[row[k] * (o == row_o and i == row_i) for o, k, i in columns]
                      for row_o, row, row_i in product(range(outer), evaluation(points, size), range(inner))])
        outer *= len(points)
    return steps


def interpolation(nesting):
    """For each value, what it adds to the product of two polynomials."""
    curves = [[1]]
    for points in nesting:
        inner_curves = transpose((matrix(evaluation(points, len(points)))**-1).tolist())
        curves = [multiply(spread(outer, size_for(points)), inner) for outer in curves for inner in inner_curves]
    return curves


def nestings(degree):
    if degree == 1:
        return [()]
    return [(points, *inner) for size in POINTS if degree % size == 0 for points in POINTS[size]
            for inner in nestings(degree // size)]


class Factor:
    """The share of the d-th cyclotomic polynomial in a correlation of length m with wave(0), wave(1) ..."""

    def __init__(self, d, m, wave):
        self.d = d
        units = [a for a in range(d) if gcd(a, d) == 1]
        self.degree = len(units)
        self.reduction = self._reduction(units, m)
        weights = [sum(cos(2 * pi * a * k / d) for a in units) / m for k in range(m)]
        self._share = [fdot(weights, [wave(k + i) for k in range(m)]) for i in range(2 * self.degree - 1)]
        self.steps, self.constants = min(map(self._algorithm, nestings(self.degree)), key=self._noise)

    def _reduction(self, units, m):
        """The matrix that takes m coefficients to those of the residue."""
        modulus = [1]
        for a in units:
            modulus = multiply(modulus, [-expjpi(mpf(2 * a) / self.d), 1])
        modulus = [round(mpc(c).real) for c in modulus]
        powers = [[1] + [0] * (self.degree - 1)]
        while len(powers) < m:
            shifted = [0] + powers[-1]
            powers.append([c - shifted[-1] * k for c, k in zip(shifted, modulus)][:-1])
        return transpose(powers)

    def _algorithm(self, nesting):
        return evaluations(nesting, self.degree), [fdot(curve, self._share) for curve in interpolation(nesting)]

    def _noise(self, algorithm):
        """The rounding errors of the products as they reach the outputs. The choice of points can halve them."""
        steps, constants = algorithm
        rows = self.reduction
        for step in steps:
            rows = [[sum(map(mul, row, column)) for column in zip(*rows)] for row in step]
        return float(sum((constant * sum(c * c for c in row))**2 for constant, row in zip(constants, rows)))


class Code:
    """The statements of one function. A value is a pair of a sign and the name of a variable."""

    def __init__(self):
        self.names = {}

    def define(self, expression):
        return self.names.setdefault(expression, f"t{len(self.names)}")

    def add(self, *values):
        if len(values) == 1:
            return values[0]
        if all(sign < 0 for sign, _ in values):
            return -1, self.add(*((1, name) for _, name in values))[1]
        first, *rest = sorted(values, key=lambda value: -value[0])
        return 1, self.define(first[1] + "".join(f" {'+' if sign > 0 else '-'} {name}" for sign, name in rest))

    def scale(self, constant, value):
        return 1, self.define(f"{float(constant * value[0])!r} * {value[1]}")

    def terms(self, row, values):
        """Values whose sum is row times values. Doubling is an addition: it doesn't count as a multiplication."""
        terms = [((1 if c > 0 else -1) * sign, name) for c, (sign, name) in zip(row, values) if c % 2]
        halves = [int(c / 2) for c in row]
        if any(halves):
            half = self.add(*self.terms(halves, values))
            terms.append(self.add(half, half))
        return terms

    def apply(self, step, values):
        """A matrix times values. The pair of terms that most rows have in common is added first, and only once."""
        rows = [{name: sign for sign, name in self.terms(row, values)} for row in step]
        while True:
            pairs = Counter((a, b, row[a] * row[b]) for row in rows for a, b in combinations(sorted(row), 2))
            if not pairs or max(pairs.values()) < 2:
                return [self.add(*((sign, name) for name, sign in row.items())) for row in rows]
            (a, b, relation), _ = pairs.most_common(1)[0]
            _, shared = self.add((1, a), (relation, b))
            for row in rows:
                if row.get(a, 0) * row.get(b, 0) == relation:
                    row[shared] = row.pop(a)
                    del row[b]


def correlate(code, values, factors, first_sample=None):
    """The sums over t of values[t] wave(t + j). With a first sample it is added to each, and bin 0 comes first."""
    reduction = [row for factor in factors for row in factor.reduction]
    residues = iter(code.apply(reduction, values))
    bin_zero, shares = [], []
    for factor in factors:
        part = [next(residues) for _ in range(factor.degree)]
        if factor.d == 1:
            # Starting from bin 0 brings the first sample into every output at the cost of one addition.
            bin_zero = [code.add(first_sample, part[0])]
            shares.append(code.add(bin_zero[0], code.scale(factor.constants[0] - 1, part[0])))
            continue
        for step in factor.steps:
            part = code.apply(step, part)
        part = [code.scale(constant, value) for constant, value in zip(factor.constants, part)]
        for step in reversed(factor.steps):
            part = code.apply(transpose(step), part)
        shares += part
    return bin_zero + code.apply(transpose(reduction), shares)


def module(p):
    m = (p - 1) // 2
    g = primitive_root(p)
    order = [pow(g, t, p) for t in range(m)]
    divisors = [d for d in range(1, p) if (p - 1) % d == 0]
    cosine_factors = [Factor(d, m, lambda t: cos(2 * pi * pow(g, t, p) / p)) for d in divisors if m % d == 0]
    sine_factors = [Factor(d, m, lambda t: sin(2 * pi * pow(g, t, p) / p)) for d in divisors if m % d != 0]
    code = Code()

    sums = [code.add((1, f"x[{q}]"), (1, f"x[{p - q}]")) for q in order]
    differences = [code.add((1, f"x[{q}]"), (-1, f"x[{p - q}]")) for q in order]
    bin_zero, *cosine_sums = correlate(code, sums, cosine_factors, first_sample=(1, "x[0]"))
    sine_sums = correlate(code, differences, sine_factors)

    outputs = {0: bin_zero}
    for q, real, (sign, imaginary) in zip(order, cosine_sums, sine_sums):
        outputs[min(q, p - q)] = real
        outputs[max(q, p - q)] = (-sign if q <= m else sign, imaginary)

    attribute = "[[gnu::noinline]] " if p > LARGEST_INLINED else ""
    return "\n".join([
        f"template <class T> {attribute}void realModule(tRadix<{p}>, const T* x, T* X)",
        "{",
        *(f"    const T {name} = {expression};" for expression, name in code.names.items()),
        *(f"    X[{k}] = {'-' if sign < 0 else ''}{name};" for k, (sign, name) in sorted(outputs.items())),
        "}",
    ])


HEAD = """\
// Real transforms of small prime lengths, with the fewest multiplications that Winograd's algorithm gives.
// Generated by scripts/generate-prime-modules.py: do not edit.
#pragma once

// clang-format off
namespace nSignalAnalysis
{
namespace
{

template <int r> struct tRadix
{};"""

if __name__ == "__main__":
    print(HEAD, *map(module, PRIMES), "}\n}", sep="\n\n")
