import { expect, test, vi } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { find, mount } from '@/ui/kit/mount'
import { screenColors } from '@/ui/kit/screen-colors'
import { svgCursorCss } from './cursors'
import { Graphics } from './graphics'

const browser = vi.hoisted(() => ({ isFirefox: vi.fn(() => false) }))
vi.mock('@/core/platform/platform', async (original) => ({ ...(await original<object>()), ...browser }))

test('SVG and HTML of a turned page lie at the same place, and what stands upright is not turned', () => {
  const dimensions = pageDimensionsFromCrop([0, 400, 200, 0], 90)
  const box = { left: 10, top: 20, right: 110, bottom: 70 }
  mount(
    <Graphics dimensions={dimensions}>
      <rect id="svg" x={10} y={20} width={100} height={50} />
      <Graphics.ForeignObject id="html" box={box} />
      <Graphics.Absolute>
        <rect id="upright" width={400} height={200} />
      </Graphics.Absolute>
    </Graphics>,
  )
  const placeOf = (id: string) => {
    const { x, y, width, height } = find(id).getBoundingClientRect()
    return [x, y, width, height]
  }
  const [left = 0, top = 0] = placeOf('svg')
  expect(placeOf('#svg')).toEqual([left + 20, top + 10, 50, 100])
  expect(placeOf('#html')).toEqual(placeOf('#svg'))
  expect(placeOf('#upright')).toEqual([left, top, 400, 200])
})

test.each([false, true])(
  'highlighters let the page through, also while they are moved (Firefox: %s)',
  async (isFirefox) => {
    browser.isFirefox.mockReturnValue(isFirefox)
    const dimensions = pageDimensionsFromCrop([0, 100, 100, 0], 0)
    const draw = (fill: string, width: number) => <rect width={width} height={50} fill={fill} />
    mount(
      <div id="paper" style={{ position: 'relative', width: 100, height: 100, background: '#00ffff' }}>
        <Graphics dimensions={dimensions} className="absolute">
          <Graphics.Level of="markups" blendMode="multiply" dimensions={dimensions}>
            {draw('#ffff00', 100)}
          </Graphics.Level>
          <Graphics.Level of="markups" blendMode={undefined} dimensions={dimensions}>
            {draw('#ffffff', 40)}
          </Graphics.Level>
          <Graphics.Level of="words" blendMode="multiply" dimensions={dimensions}>
            {draw('#ff00ff', 20)}
          </Graphics.Level>
          <Graphics.Overlay move={[1, 0, 0, 1, 0, 50]} blendMode="multiply">
            {draw('#ffff00', 100)}
          </Graphics.Overlay>
        </Graphics>
      </div>,
    )
    const colorAt = await screenColors(find('#paper'))
    expect([colorAt(50, 25), colorAt(50, 75), colorAt(30, 75), colorAt(10, 75)]).toEqual([
      '#00ff00',
      '#00ff00',
      '#ffffff',
      '#ff00ff',
    ])
    expect(document.querySelectorAll('#paper svg:not(svg svg)')).toHaveLength(isFirefox ? 5 : 2)
  },
)

test('a picture with characters that would end the address works as a cursor', () => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">\n  <path d="M0 0h9" stroke="#f00"/> <g style="width:100%"/></svg>`
  const css = svgCursorCss(svg, 1, 2, 'crosshair')
  expect(CSS.supports('cursor', css)).toBe(true)
  const element = document.createElement('div')
  element.style.cursor = css
  const address = element.style.cursor.match(/url\("(.*)"\)/)?.[1] ?? ''
  expect(decodeURIComponent(address)).toContain(`<path d='M0 0h9' stroke='#f00'/><g style='width:100%'/>`)
})
