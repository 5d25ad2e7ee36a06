import type { PdfDictionary, PdfFields, PdfValue } from './objects/values'
import { entriesOf } from './page-resources'

/** Steps that are put between two samples, as far as the function stays small. */
const MAX_STEPS = 32
const MAX_SAMPLES = 50_000

const isDictionary = (value: PdfValue | undefined): value is PdfDictionary =>
  value !== null && typeof value === 'object' && 'dictionary' in value

/** What mixes several inks to a colour, also behind a table of colours. */
function inksOf(space: PdfValue | undefined): PdfDictionary[] {
  if (!Array.isArray(space)) return []
  const [, , , mix] = space as readonly PdfValue[]
  return [...(isDictionary(mix) ? [mix] : []), ...(space as readonly PdfValue[]).flatMap(inksOf)]
}

/** The functions of several inputs by which a drawing gets its colours. */
export function mixingFunctionsIn(resources: PdfDictionary): PdfDictionary[] {
  const spaces = resources.dictionary('ColorSpace')
  const pictures = entriesOf(resources, 'XObject')
  const patterns = entriesOf(resources, 'Pattern').flatMap((pattern) => pattern.dictionary('Shading') ?? [])
  const shadings = [...entriesOf(resources, 'Shading'), ...patterns]
  return [
    ...(spaces?.keys() ?? []).flatMap((key) => inksOf(spaces?.get(key))),
    ...[...pictures, ...shadings].flatMap((drawing) => inksOf(drawing.get('ColorSpace'))),
    ...shadings.flatMap((shading) => [shading.get('Function')].flat().filter(isDictionary)),
  ]
}

/** Numbers of so many bits each, up to 1. */
function readSamples(data: Uint8Array, bits: number, count: number): Float64Array {
  const most = 2 ** bits - 1
  const bitAt = (at: number) => ((data[at >> 3] ?? 0) >> (7 - (at & 7))) & 1
  return Float64Array.from({ length: count }, (_, index) => {
    let value = 0
    for (let at = index * bits; at < (index + 1) * bits; at++) value = value * 2 + bitAt(at)
    return value / most
  })
}

/** Puts steps between the samples along one input; those that belong to one place along it follow each other. */
function refine(samples: Float64Array, together: number, size: number, steps: number): Float64Array {
  if (size < 2) return samples
  const length = (size - 1) * steps + 1
  return Float64Array.from({ length: (samples.length / size) * length }, (_, index) => {
    const place = Math.floor(index / together) % length
    const before = Math.min(size - 2, Math.floor(place / steps))
    const part = place / steps - before
    const at = (Math.floor(index / (together * length)) * size + before) * together + (index % together)
    return (samples[at] ?? 0) * (1 - part) + (samples[at + together] ?? 0) * part
  })
}

/**
 * Between samples, PDFium adds up the differences along all inputs, which is wrong by far in the middle of large fields.
 * So it gets a finer table. Nothing where there is no need.
 */
export function refineFunction(mixing: PdfDictionary): { fields: PdfFields; data: Uint8Array } | undefined {
  const sizes = mixing.numbers('Size') ?? []
  const outputs = (mixing.numbers('Range')?.length ?? 0) / 2
  const bits = mixing.number('BitsPerSample') ?? 0
  if (mixing.number('FunctionType') !== 0 || sizes.length < 2 || !outputs || !bits) return undefined
  const finer = (steps: number) => sizes.map((size) => (size - 1) * steps + 1)
  const countOf = (all: readonly number[]) => all.reduce((product, size) => product * size, outputs)
  let steps = MAX_STEPS
  while (steps > 1 && countOf(finer(steps)) > MAX_SAMPLES) steps--
  if (steps === 1) return undefined
  let samples = readSamples(mixing.data(), bits, countOf(sizes))
  let together = outputs
  for (const size of sizes) {
    samples = refine(samples, together, size, steps)
    together *= (size - 1) * steps + 1
  }
  const encode = mixing.numbers('Encode')?.map((place) => place * steps)
  const data = Uint8Array.from({ length: samples.length * 2 }, (_, at) => {
    const value = Math.round((samples[at >> 1] ?? 0) * 0xffff)
    return at % 2 ? value & 0xff : value >> 8
  })
  return { fields: { Size: finer(steps), BitsPerSample: 16, ...(encode && { Encode: encode }) }, data }
}
