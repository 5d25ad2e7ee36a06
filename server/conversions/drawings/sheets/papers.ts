// The paper for what stands on no sheet, and its scale

interface Paper {
  readonly width: number
  readonly height: number
}

/** In millimetres, lying on their long side */
const METRIC_PAPERS = [
  [297, 210],
  [420, 297],
  [594, 420],
  [841, 594],
  [1189, 841],
] as const
const AMERICAN_PAPERS = [
  [279.4, 215.9],
  [431.8, 279.4],
  [609.6, 457.2],
  [914.4, 609.6],
  [1219.2, 914.4],
] as const

/** So many millimetres in the world are one on paper. */
export const METRIC_SCALES = [1, 2, 5, 10, 20, 25, 50, 100, 200, 250, 500, 1000]
/** From full size over 1″ = 1′ to 1″ = 100′ */
export const AMERICAN_SCALES = [1, 2, 4, 8, 12, 16, 24, 32, 48, 64, 96, 128, 192, 240, 360, 384, 480, 600, 720, 1200]

const STEPS = [1, 2, 2.5, 5, 10]

/** The largest usual scale at which a length still fits: beyond the lists, in steps */
export function roundScale(least: number, isMetric: boolean): number {
  const usual = isMetric ? METRIC_SCALES : AMERICAN_SCALES
  if (least > 1 && least <= (usual.at(-1) ?? 0)) return usual.find((scale) => scale >= least) ?? least
  const power = 10 ** Math.floor(Math.log10(least))
  return power * (STEPS.find((step) => step * power >= least) ?? 10)
}

/** Frames are drawn as large as the paper, or a little larger: these are made to fit. */
const TOO_LARGE = 1.03

/** Sheets of odd sizes that would be so many times smaller than their paper are made to fit, and seen on all sides. */
const LOST = 1.2
/** Plans are drawn as large as houses: their scale stands on them, and people lay rulers on the paper. */
const PLAN = 10
const FIT = 1.02

/** In millimetres, on each side of what has no frame */
const MARGIN = 10
/** Of capital letters, in millimetres: smaller ones are hard to read. */
const READABLE = 1.5

interface ModelPart {
  /** In millimetres in the world */
  readonly width: number
  readonly height: number
  readonly hasFrame: boolean
  /** Of most of its capital letters, likewise; 0 without any */
  readonly textHeight: number
}

export interface ChosenPaper extends Paper {
  readonly scale: number
  /** On a desk, and on a screen: A3 at most */
  readonly isHandy: boolean
}

/** The smallest usual paper on which its texts can be read, in the largest usual scale that fits */
export function choosePaper({ width, height, hasFrame, textHeight }: ModelPart, isMetric: boolean): ChosenPaper {
  const margin = hasFrame ? 0 : 2 * MARGIN
  const isUpright = height > width
  const [long, short] = isUpright ? [height, width] : [width, height]
  const papers = (isMetric ? METRIC_PAPERS : AMERICAN_PAPERS).map(([paperLong, paperShort]) => {
    const least = Math.max(long / (paperLong - margin), short / (paperShort - margin))
    const whole = Math.round(least)
    // A sheet that was drawn four times as large is made four times smaller.
    const isWhole = hasFrame && whole > 1 && whole < 10 && Math.abs(least / whole - 1) < 0.01
    const round = roundScale(hasFrame ? least / TOO_LARGE : least, isMetric)
    const scale = isWhole ? Math.max(least, whole) : Math.max(least, round)
    return { paperLong, paperShort, scale, least, isFilled: scale / least < TOO_LARGE }
  })
  const readable = papers.filter(({ scale }) => textHeight / scale >= READABLE || textHeight === 0)
  const paper = (hasFrame && readable.find(({ isFilled }) => isFilled)) || readable[0] || papers.at(-1)
  const { paperLong = 0, paperShort = 0, scale: round = 1, least = 1 } = paper ?? {}
  const isLost = hasFrame && textHeight > 0 && round > LOST * least && round < PLAN
  const scale = isLost ? FIT * least : round
  const isHandy = paperLong < 450 && (textHeight === 0 || textHeight / scale >= READABLE)
  return {
    scale,
    isHandy,
    ...(isUpright ? { width: paperShort, height: paperLong } : { width: paperLong, height: paperShort }),
  }
}
