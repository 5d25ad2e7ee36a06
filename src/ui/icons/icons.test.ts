import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { setErrorReporter } from '@/core/errors'
import { ICON_DEFINITIONS, ICONS_BY_NAME, type IconDefinition } from './icon-definitions'
import { QlIcon, type QlIconProps } from './ql-icon'

const draw = (props: Partial<QlIconProps>) =>
  renderToStaticMarkup(createElement(QlIcon, { icon: ICON_DEFINITIONS.chevronDown, ...props }))

test('an icon is as wide as its text unless told otherwise', () => {
  const { viewBox, path } = ICON_DEFINITIONS.chevronDown
  const icon = draw({})
  for (const part of [`viewBox="${viewBox}"`, 'width="1em"', `d="${path}"`]) expect(icon).toContain(part)
  expect(draw({ width: 24, viewBox: '0 0 8 8' })).toMatch(/viewBox="0 0 8 8" width="24"/)
})

test('children stand behind the path or wrap it', () => {
  expect(draw({ children: createElement('title', null, 'Open') })).toMatch(/<title>Open<\/title><path/)
  expect(draw({ children: ({ children }) => createElement('g', null, children) })).toMatch(
    /<g><path[^>]*><\/path><\/g>/,
  )
})

test('what is no icon leaves its place empty and is reported', () => {
  const report = vi.fn()
  setErrorReporter(report)
  expect(draw({ icon: 'chevronDown' as unknown as IconDefinition })).toBe('')
  expect(report.mock.calls[0]?.[0].message).toContain('Found "chevronDown".')
  setErrorReporter(undefined)
})

test('icons are found by name, unknown names find nothing', () => {
  expect(ICONS_BY_NAME.loading?.path).toBeTruthy()
  expect(ICONS_BY_NAME.starr).toBeUndefined()
})
