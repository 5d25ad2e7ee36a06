/*
 * Checks the translation of tools between the app's own form and the server's, in both directions.
 * Tools are written, passed through JSON as they would be on the wire, and read again; other cases
 * pin down single fields, damaged input and the presets for each trade.
 */
import { expect, it } from 'vitest'
import { TOOL_CATALOGUE, TOOL_LIST, type ToolDefinition } from '@/annotations/tool-catalogue'
import '@/core/store/store'
import { getIndustries, loadIndustryToolbar } from './industry-presets'
import { fromApiToolbarTool, toApiToolbarTool, toolbarFromApi } from './toolbar-records'

const { ink, rectangle, length, hyperlink, callout, line, eraser } = TOOL_CATALOGUE

it('brings every tool back from the server as it was', () => {
  // Tools marked `noFavorite` are left out, because reading turns them away with null.
  for (const tool of TOOL_LIST.filter(({ noFavorite }) => !noFavorite)) {
    const own = { ...tool, id: 'own', order: 3 }
    const back = fromApiToolbarTool(JSON.parse(JSON.stringify(toApiToolbarTool(own))))
    // Opacity travels as two hex digits, so 0.5 becomes 80 and returns as about 0.502; two
    // decimals hide that. A missing line end is written as "None", so it counts as equal to
    // "none".
    const drawn = ({ fill, stroke, strokeWidth, fillOpacity, strokeOpacity, startStyle, endStyle }: typeof own) => ({
      fill,
      stroke,
      strokeWidth,
      opacities: [fillOpacity, strokeOpacity].map((opacity) => opacity?.toFixed(2)),
      ends: [startStyle || 'none', endStyle || 'none'],
    })
    expect(back, tool.name).toMatchObject({ id: 'own', order: 3, name: tool.name })
    expect(drawn(back as typeof own), tool.name).toEqual(drawn(own))
  }
})

it.each([
  { ...TOOL_CATALOGUE.stamp, stampId: 'approved' },
  { ...TOOL_CATALOGUE.signature, signatureId: 'ada', color: '#0066CC' },
  { ...ink, penType: 'calligraphy' as const },
  { ...eraser, isPartialEraser: true },
])('brings back what was chosen for $name', (tool) => {
  const { stampId, signatureId, color, penType, isPartialEraser } = tool as ToolDefinition
  const chosen = { stampId, signatureId, color, penType, isPartialEraser }
  const back = fromApiToolbarTool(JSON.parse(JSON.stringify(toApiToolbarTool(tool))))
  // Going through JSON drops the undefined fields, so a row is compared by what it really sets.
  expect(back).toMatchObject(JSON.parse(JSON.stringify(chosen)))
})

// In the first row the fill has opacity, so its green is written to both colour fields, though the
// pen has no stroke.
it.each([
  [
    { ...ink, stroke: null, fill: '#00ff00', fillOpacity: 1 },
    { StrokeColor: 'ff00ff00', FillColor: 'ff00ff00' },
  ],
  [
    { ...rectangle, borderStyle: 1 as const },
    { BorderStyle: 'Cloud', CaptionStyle: null },
  ],
  [{ ...hyperlink, linkStyle: 2 as const }, { BorderStyle: 'Underline' }],
  [
    { ...line, strokeStyle: 2 as const },
    { LineStyle: [4, 2], StrokeStartStyle: 'None', StrokeEndStyle: 'None' },
  ],
  [
    { ...length, depth: 2, depthUnit: 'cm' as const },
    { Depth: 2, DepthUnit: 'Centimeters' },
  ],
])('writes $name for the server', (tool, fields) => {
  expect(toApiToolbarTool(tool)).toMatchObject(fields)
})

it('reads the one colour of a pen wherever it stands, and lengths of earlier versions', () => {
  // The fill is fully transparent and the line isn't, so the line's blue becomes the pen's fill
  // and the stroke's opacity goes to 0.
  const pen = { Id: 'a', Type: 'Ink', FillColor: '00000000', StrokeColor: 'ff0000ff' }
  expect(fromApiToolbarTool(pen)).toMatchObject({ fill: '#0000ff', fillOpacity: 1, strokeOpacity: 0 })
  // With neither a caption style nor a leader flag, this is taken for a length of an earlier
  // version.
  const old = { Id: 'a', Type: 'Length', StrokeThickness: 1 }
  expect(fromApiToolbarTool(old)).toMatchObject({ captionPlacement: 'Above', hasDefaultLeaderLength: false })
})

it('leaves out unknown tools, and gives a tool its defaults for whatever makes no sense', () => {
  const damaged = {
    Id: 'a',
    Type: 'Callout',
    StrokeThickness: 1e9,
    StrokeColor: 'url(//evil.test)',
    TertiaryColor: 7,
    TertiarySize: -3,
    LineStyle: ['x'],
    StrokeStartStyle: {},
    Subject: [],
  }
  // Of these five only the first is kept. `__proto__` is refused as an id because plain objects
  // inherit it, and 5 isn't a record at all.
  const tools = [damaged, { Id: 'b', Type: 'Pan' }, { Id: 'c', Type: 'Teleport' }, { Id: '__proto__', Type: 'Ink' }, 5]
  const eraserTool = { Id: 'd', Type: 'Eraser', StrokeThickness: 4 }
  const read = toolbarFromApi({ id: 't', name: 'Mine', icon: 'rocket', tools: [...tools, eraserTool] })
  expect(read).toMatchObject({ name: 'Mine', icon: 'star', tools: [{ id: 'a' }, { id: 'd' }] })
  const { strokeWidth, stroke, tertiaryColor, tertiarySize, startStyle } = callout
  // A width of 1e9 is beyond the limit of 100 and -3 is below 0, so both give way to the callout's
  // own values.
  expect(read.tools[0]).toMatchObject({ strokeWidth, stroke, tertiaryColor, tertiarySize, startStyle })
  expect(read.tools[0]?.subject).toBeUndefined()
  // The eraser isn't a tool for annotations, so its thickness of 4 is never read and the
  // catalogue's settings stay.
  expect(read.tools[1]).toEqual({ ...eraser, id: 'd', order: 0 })
})

it('has 8 to 12 tools for every trade, all of which the server can keep', async () => {
  for (const { id } of getIndustries()) {
    // A preset that can't be loaded counts as empty, and so fails the lower limit instead of
    // slipping through.
    const tools = (await loadIndustryToolbar(id))?.tools ?? []
    expect(tools.length, id).toBeGreaterThanOrEqual(8)
    expect(tools.length, id).toBeLessThanOrEqual(12)
    for (const tool of tools) expect(fromApiToolbarTool(toApiToolbarTool(tool))).toMatchObject({ name: tool.name })
  }
})
