/*
 * Converts a generated floor plan of up to 50,000 wall lines into a PDF and reports the time and
 * the size of the result. `plan` writes the bytes of a drawing, then `plot` reads them back and
 * plots them. Each figure runs a conversion of its own and takes one value from it.
 */
import { loadNodeEngine } from '@/engine/node-engine'
import { plotDrawing } from '../server/conversions/drawings/plot'
import { readDrawing } from '../server/conversions/drawings/reading/reader'
import { line, paragraphs, rectangle, SampleDrawing, text } from '../server/conversions/drawings/sample-drawing'
import { readSettings } from '../server/settings'
import { figure } from './figure'
import { createRandom, MM, rooms } from './plans'

/** In millimetres, as houses are drawn: hatched walls in lines of their own, furniture in blocks, and words in each room */
function plan(lines: number): Uint8Array {
  // A fixed seed gives the same furniture and words every time, which keeps the figures
  // comparable.
  const random = createRandom(3)
  const drawing = new SampleDrawing()
  // A length of one `MM` in the plan becomes 100 units here, as on a plan at 1:100.
  const scale = 100 / MM
  // This cuts the list but cannot lengthen it, which is why the real number is logged below.
  const walls = rooms(0.18 * MM).lines.slice(0, lines)
  const entities = walls.map(([x1, y1, x2, y2]) => line([x1 * scale, y1 * scale], [x2 * scale, y2 * scale]))
  drawing.add(entities, { name: 'Walls', color: 2 })
  const places = Array.from({ length: 500 }, () => [random() * 70_000, random() * 45_000] as const)
  // One block of a square and three lines, placed 500 times, each turned differently.
  drawing.insert(
    [rectangle(0, 0, 450, 450), ...[100, 200, 300].map((at) => line([at, 0], [at, 450]))],
    places.map((at) => ({ at, turn: random() * 6 })),
  )
  drawing.add(places.slice(0, 200).map((at, index) => text(`Room ${index}`, at, 250)))
  // Places 0 to 199 have a room's name, 200 to 299 a paragraph, and the rest furniture alone. `\P`
  // breaks the line inside the paragraph.
  drawing.add(places.slice(200, 300).map((at) => paragraphs('Oak floor\\P12.5 m²', at, { height: 180, breadth: 2000 })))
  console.log(`${entities.length} lines`)
  return drawing.toBytes()
}

const LINES = 50_000
const { drawingFonts } = readSettings({})

async function plot(): Promise<{ time: number; size: number }> {
  await loadNodeEngine()
  const bytes = plan(LINES)
  // Loading the engine and making the drawing are over by now; reading and plotting are what is
  // timed.
  const start = performance.now()
  const pdf = await plotDrawing(readDrawing(bytes), drawingFonts)
  return { time: performance.now() - start, size: pdf.length / 1024 }
}

figure('drawing of 50,000 lines becomes a PDF', { unit: 'ms', limit: 3000, measure: async () => (await plot()).time })
figure('PDF of a drawing of 50,000 lines', { unit: 'KB', limit: 1000, measure: async () => (await plot()).size })
