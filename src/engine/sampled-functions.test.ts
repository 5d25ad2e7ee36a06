import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { loadNodeEngine } from './node-engine'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

it.each([
  ['a gradient', '200 0 0 300 0 0 cm /S sh'],
  ['a mixture of inks', '/C cs 0.9 0.9 scn 0 0 200 300 re f'],
])('colours %s by what lies on all sides', async (_name, content) => {
  // Nothing, cyan, magenta and yellow in the corners
  const corners = '\0\0\0\0\xff\0\0\0\0\xff\0\0\0\0\xff\0'
  const table = '/FunctionType 0/Size[2 2]/BitsPerSample 8/Domain[0 1 0 1]/Range[0 1 0 1 0 1 0 1]'
  const document = await EngineDocument.open(
    samplePdf([{ content, entries: '/Resources<</Shading<</S 1000 0 R>>/ColorSpace<</C 1001 0 R>>>>' }], {
      objects: {
        1000: '<</ShadingType 1/ColorSpace/DeviceCMYK/Function 1002 0 R>>',
        1001: '[/DeviceN[/One/Two]/DeviceCMYK 1002 0 R]',
        1002: [table, corners],
      },
    }),
  )
  const region = { zoom: 1, rotation: 0, left: 180, top: 30, width: 1, height: 1 } as const
  const [red = 0, green = 0, blue = 0] = drawPageRegion(document.page(0), region, {}, (pixels) => [...pixels])
  expect(Math.min(red, green)).toBeGreaterThan(blue + 80)
})
