import { expect, test, vi } from 'vitest'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import { getState } from '@/core/store/access'
import { mount } from '@/ui/kit/mount'
import { renderToolCursorIcon, ToolIcon, toolIconColors } from './tool-icons'

const { ink, rectangle, area, textHighlight } = TOOL_CATALOGUE

test.each([
  ['a pen with its ink', { ...ink, fill: '#0000ff' }, {}, { fill: '#0000ff', stroke: '#0000ff' }],
  ['a shape with its line and without a fill', rectangle, {}, { fill: 'none', stroke: rectangle.stroke }],
  [
    'the fill alone',
    { ...area, fill: '#00ff00', fillOpacity: 0.2 },
    { fill: true },
    { fill: '#00ff00', stroke: undefined },
  ],
  ['the line alone', { ...area, fillOpacity: 0.2 }, { stroke: true }, { fill: 'none', stroke: area.stroke }],
  ['a given colour', rectangle, { color: '#123456' }, { fill: '#123456', stroke: '#123456' }],
  ['a letter on its marker', textHighlight, {}, { fill: '#FFFF00', text: '#3E4554' }],
])('shows %s', (_, tool, request, colors) => {
  expect(toolIconColors(tool, request)).toMatchObject(colors)
})

test('draws a pattern where a fill is asked for and there is none', () => {
  mount(<ToolIcon tool={rectangle} fill />)
  const icon = document.querySelector<SVGSVGElement>('svg[viewBox]')
  const fill = icon?.style.getPropertyValue('--tool-fill') ?? ''
  expect(document.querySelector(fill.slice('url('.length, -1))?.tagName).toBe('pattern')
  expect(icon?.style.getPropertyValue('--tool-fill-opacity')).toBe('0.5')
})

test('shows nothing for a tool that nobody knows, and says so', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  mount(<ToolIcon toolId="hammer" />)
  expect(document.querySelector('svg')).toBeNull()
  expect(warn).toHaveBeenCalledWith('No tool found for toolId hammer')
  warn.mockRestore()
})

test('can be carried by the pointer', async () => {
  expect(await renderToolCursorIcon(ink, getState(), null).icon).toMatch(/^<svg.*--tool-stroke: ?#E11D2E/i)
})
