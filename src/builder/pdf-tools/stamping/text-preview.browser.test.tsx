import { expect, test } from 'vitest'
import { startOwnWorker } from '@/documents/worker/own-worker'
import { samplePdf } from '@/engine/sample-pdf'
import { unpackPageText } from '@/pdf-worker/packed-text'
import { mount } from '@/ui/kit/mount'
import { DEFAULT_FONT_STYLE } from '../font-fields/font-style-fields'
import { DEFAULT_MARGINS } from '../form-fields/margins'
import { TextPreview } from './text-preview'

const PAGE = { width: 200, height: 300 }
const STYLE = { ...DEFAULT_FONT_STYLE, fontSize: 18 }
const TEXT = 'AVE 1'
/** How far a line of text reaches below its baseline, as a part of its size */
const DESCENT = 0.25

test.each(['top-right', 'bottom-center'])(
  'at %s, the preview stands where the text will be stamped',
  async (position) => {
    mount(
      <TextPreview
        page={PAGE}
        style={STYLE}
        margins={DEFAULT_MARGINS}
        lines={[{ text: TEXT, position, measuredBy: TEXT }]}
      />,
    )
    const { sdk, end } = startOwnWorker()
    const file = new File([samplePdf([{}])], 'a.pdf', { type: 'application/pdf' })
    const params = { ...STYLE, ...DEFAULT_MARGINS, pageRangeStr: 'all', cells: [{ text: TEXT, position }] }
    const stamped = await sdk.createDocumentWithHeaderFooter({ file, title: 'b.pdf', params })
    const { rects } = unpackPageText(await sdk.getPageText(await sdk.getDocumentFromFile(stamped), 0))
    end()
    const { x = 0, y = 0 } = rects[0]?.bottomLeft ?? {}
    const at = (name: 'x' | 'y') => Number(document.querySelector('svg text')?.getAttribute(name))
    // Once the font is there
    await expect.poll(() => at('x')).toBeCloseTo(x, 1)
    expect(at('y')).toBeCloseTo(PAGE.height - y - DESCENT * STYLE.fontSize, 1)
    expect(rects.map((letter) => letter.text).join('')).toBe(TEXT)
  },
)
