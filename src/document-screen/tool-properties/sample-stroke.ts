/** One written stroke as a pen would report it: where it is, in pixels of a screen, and how hard it is pressed */
export interface PenSample {
  readonly x: number
  readonly y: number
  readonly pressure: number
}

/** The hand runs through these. */
const TURNS: readonly (readonly [x: number, y: number, pressure: number])[] = [
  [145.2, 493, 1],
  [145.19, 494.14, 0.99],
  [158.3, 472.4, 0.36],
  [194, 413, 0.62],
  [237.64, 365.2, 0.91],
  [231, 418, 0.5],
  [212, 470, 0.88],
  [238, 446, 0.4],
  [276, 402, 0.9],
  [272, 446, 0.52],
  [286, 470, 0.86],
  [316, 421, 0.37],
  [327, 452, 0.84],
  [348, 460, 0.66],
  [367.4, 434, 0.36],
  [381, 424, 0.82],
  [394, 422.5, 0.94],
]

const SAMPLES_BETWEEN_TURNS = 14

/** Runs from `b` to `c`, in the directions that their neighbours give it. */
function through(a: number, b: number, c: number, d: number, t: number): number {
  const [linear, square, cube] = [c - a, 2 * a - 5 * b + 4 * c - d, 3 * (b - c) + d - a]
  return b + (t * (linear + t * (square + t * cube))) / 2
}

function sampleStroke(): PenSample[] {
  const at = (index: number) => TURNS[Math.min(Math.max(index, 0), TURNS.length - 1)] ?? ([0, 0, 0] as const)
  return Array.from({ length: (TURNS.length - 1) * SAMPLES_BETWEEN_TURNS + 1 }, (_, index) => {
    const turn = Math.floor(index / SAMPLES_BETWEEN_TURNS)
    const [a, b, c, d] = [at(turn - 1), at(turn), at(turn + 1), at(turn + 2)]
    const part = (axis: 0 | 1 | 2) =>
      through(a[axis], b[axis], c[axis], d[axis], (index % SAMPLES_BETWEEN_TURNS) / SAMPLES_BETWEEN_TURNS)
    return { x: part(0), y: part(1), pressure: part(2) }
  })
}

export const SAMPLE_INK_STROKE: readonly PenSample[] = sampleStroke()
