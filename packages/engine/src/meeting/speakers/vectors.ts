type Vector = readonly number[]

const dot = (a: Vector, b: Vector): number =>
  a.reduce((sum, value, index) => sum + value * (b[index] ?? 0), 0)

/** The cosine similarity; 0 for vectors that cannot be compared. */
export const cosine = (a: Vector, b: Vector): number => {
  const norms = Math.sqrt(dot(a, a) * dot(b, b))
  return a.length === b.length && norms > 0 ? dot(a, b) / norms : 0
}

/** The mean of the vectors' directions: a long vector weighs no more than a short one. */
export const meanEmbedding = (vectors: readonly Vector[]): number[] => {
  const units = vectors.map((vector) => {
    const norm = Math.sqrt(dot(vector, vector))
    return vector.map((value) => (norm > 0 ? value / norm : 0))
  })
  return (units[0] ?? []).map(
    (_, index) => units.reduce((sum, unit) => sum + (unit[index] ?? 0), 0) / units.length,
  )
}
