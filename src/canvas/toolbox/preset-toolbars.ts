import { type CatalogueToolId, TOOL_CATALOGUE, type ToolDefinition } from '@/annotations/tool-catalogue'
import type { IndustryId } from './industry-presets'

const RED = '#E11D2E'
const ORANGE = '#D97706'
const YELLOW = '#FFFF00'
const GREEN = '#118A4E'
const BLUE = '#0066D4'
const PURPLE = '#7C3AED'
const PINK = '#E5158C'
const BLACK = '#1A1A1A'
const LIGHT_GREEN = '#90CE4F'
const LIGHT_RED = '#FF7578'
const LIGHT_BLUE = '#00FFFF'

const tool = (name: CatalogueToolId, settings: Partial<ToolDefinition> = {}): ToolDefinition => ({
  ...TOOL_CATALOGUE[name],
  ...settings,
})

type InkTool = 'ink' | 'highlighter' | 'textHighlight' | 'tape'
const ink = (name: InkTool, fill: string, strokeWidth = TOOL_CATALOGUE[name].strokeWidth) =>
  tool(name, { fill, stroke: fill, strokeWidth })

/** Lines, outlines, letters and measurements, whose width is the size of the letters where they have any */
const line = (
  name: CatalogueToolId,
  stroke: string,
  strokeWidth = TOOL_CATALOGUE[name].strokeWidth,
  settings: Partial<ToolDefinition> = {},
) => tool(name, { stroke, strokeWidth, ...settings })

const callout = (color: string, size: number) => line('callout', color, size, { tertiaryColor: color, tertiarySize: 1 })
const filled = (name: CatalogueToolId, color: string, fillOpacity: number) =>
  line(name, color, 1, { fill: color, fillOpacity })
const pipe = (color: string) => line('polyLine', color, 3)

/** What people of each trade take in hand first, in the colours and widths that they use on paper */
export const PRESET_TOOLBARS: Readonly<Record<IndustryId, readonly ToolDefinition[]>> = {
  architecture: [
    ink('ink', RED, 1),
    ink('ink', BLUE, 1),
    ink('highlighter', YELLOW, 15),
    line('cloud', RED, 2),
    callout(RED, 12),
    line('text', RED, 12),
    line('line', BLACK, 0.5, { strokeStyle: 4 }),
    filled('polygon', ORANGE, 0.25),
    tool('calibration'),
    line('length', BLUE, 0.5),
    filled('area', BLUE, 0.15),
  ],
  construction: [
    line('cloud', RED, 3),
    line('ellipse', ORANGE, 3),
    line('arrow', RED, 3),
    callout(RED, 16),
    ink('ink', RED, 3),
    ink('highlighter', LIGHT_GREEN, 15),
    ink('highlighter', YELLOW, 15),
    tool('image'),
    tool('calibration'),
    line('length', RED, 1),
    filled('area', ORANGE, 0.2),
    filled('volume', GREEN, 0.2),
  ],
  // A checked drawing says yellow for right, red for wrong and blue for a word to whoever drew it.
  engineering: [
    ink('highlighter', YELLOW, 10),
    ink('ink', RED, 1),
    ink('ink', BLUE, 1),
    line('cloud', RED, 1),
    callout(BLUE, 10),
    line('text', RED, 10),
    line('arrow', RED, 1),
    line('line', BLACK, 0.5, { strokeStyle: 4 }),
    tool('calibration'),
    line('length', RED, 0.5),
    line('polyLength', BLUE, 0.5),
    filled('area', GREEN, 0.15),
  ],
  finance: [
    ink('textHighlight', YELLOW),
    ink('textHighlight', LIGHT_GREEN),
    ink('textHighlight', LIGHT_RED),
    line('textUnderline', BLUE, 1),
    line('textStrike', RED, 1),
    line('rectangle', RED, 1),
    line('arrow', BLUE, 1),
    line('text', BLUE, 10),
    callout(RED, 10),
    ink('ink', GREEN, 2),
    tool('bookmark'),
  ],
  it: [
    filled('rectangle', BLUE, 0.1),
    filled('ellipse', PURPLE, 0.1),
    line('arrow', BLACK, 2),
    line('polyLine', BLACK, 2, { endStyle: 'closedArrow' }),
    line('line', BLACK, 1, { strokeStyle: 2 }),
    line('text', BLACK, 12),
    callout(RED, 12),
    ink('highlighter', YELLOW, 10),
    ink('ink', RED, 2),
    tool('snapshot'),
    tool('hyperlink'),
  ],
  legal: [
    ink('textHighlight', YELLOW),
    ink('textHighlight', LIGHT_RED),
    ink('textHighlight', LIGHT_BLUE),
    line('textUnderline', BLUE, 1),
    line('textStrike', RED, 1),
    line('textSquiggly', ORANGE, 1),
    callout(BLUE, 10),
    line('text', BLACK, 10),
    line('rectangle', RED, 1),
    tool('bookmark'),
    tool('hyperlink'),
  ],
  other: [
    ink('ink', RED, 2),
    ink('ink', BLUE, 2),
    ink('highlighter', YELLOW, 15),
    ink('textHighlight', YELLOW),
    line('textStrike', RED, 1),
    line('text', BLACK, 14),
    line('arrow', RED, 2),
    line('rectangle', RED, 2),
    line('ellipse', BLUE, 2),
    tool('eraser'),
  ],
  realEstate: [
    tool('calibration'),
    line('length', BLACK, 1),
    filled('area', BLUE, 0.2),
    filled('area', GREEN, 0.2),
    filled('polygon', ORANGE, 0.25),
    line('rectangle', RED, 3),
    line('text', BLACK, 16),
    callout(BLUE, 14),
    ink('highlighter', LIGHT_GREEN, 15),
    tool('image'),
    tool('hyperlink'),
  ],
  student: [
    ink('ink', BLUE, 1),
    ink('ink', BLACK, 1),
    ink('ink', RED, 1),
    ink('highlighter', YELLOW, 15),
    ink('highlighter', '#FF00FF', 15),
    ink('highlighter', LIGHT_GREEN, 15),
    line('textUnderline', PINK, 1),
    line('text', BLACK, 12),
    line('arrow', BLUE, 2),
    tool('tape'),
    tool('eraser'),
    tool('lassoSelect'),
  ],
  // Surveyors spray these on the street: electricity, gas, communication, drinking water, sewers, reclaimed water.
  utilities: [
    pipe(RED),
    pipe('#FCBE01'),
    pipe('#F38E1E'),
    pipe(BLUE),
    pipe(GREEN),
    pipe(PURPLE),
    line('cloud', PINK, 2),
    callout(BLACK, 12),
    line('text', BLACK, 12),
    tool('calibration'),
    line('polyLength', BLACK, 1),
  ],
}
