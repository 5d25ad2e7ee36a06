import { flushSync } from 'react-dom'
import { afterEach, expect, test, vi } from 'vitest'
import { find, mount } from '../kit/mount'
import { View } from '../kit/view'
import { StyleProvider, useStyleProps, useTheme } from './engine'
import type { EngineConfiguration, StyleValue } from './style-values'
import { ThemeStyleProvider } from './themes'

function resize(width: number) {
  vi.stubGlobal('innerWidth', width)
  flushSync(() => window.dispatchEvent(new Event('resize')))
}
afterEach(() => {
  vi.unstubAllGlobals()
})

const configuration: EngineConfiguration = {
  constants: { size: 10, '': { edge: '3px' }, color: { ink: 'blue' }, lost: () => 1 },
  directives: { dark: ({ theme }) => theme === 'dark' },
  globals: { theme: 'light' },
  breakpoints: [
    ['phone', ({ width }) => width < 500],
    ['tablet', ({ width }) => width >= 500],
  ],
  utilities: { 'p-4': { padding: 8 }, 'p-5': { padding: 16 }, red: { color: 'red' } },
}

const counts = new Map<string, number>()
function Styled({ id, ...props }: { id: string; style?: StyleValue; styleLeft?: StyleValue; styleRight?: StyleValue }) {
  const { styles, isResponsive } = useStyleProps({ style: { color: 'green' } }, props)
  counts.set(id, (counts.get(id) ?? 0) + 1)
  return <i id={id} style={styles.style} title={String(isResponsive)} />
}

test.each<[string, Parameters<typeof Styled>[0], string]>([
  ['a base', { id: 'x' }, 'color: green;'],
  [
    'sides in their order',
    { id: 'x', styleLeft: 'red', style: 'p-4', styleRight: { padding: 2 } },
    'color: red; padding: 2px;',
  ],
  [
    'a breakpoint over plain styles',
    { id: 'x', style: { tablet: { padding: 8 }, padding: 4 } },
    'color: green; padding: 8px;',
  ],
  ['conditions of classes', { id: 'x', style: 'p-4 phone:p-5 dark:red nowhere:red' }, 'color: green; padding: 8px;'],
  [
    'constants',
    { id: 'x', style: { border: '{edge} solid {color-ink}', content: '{lost}' } },
    'color: green; border: 3px solid blue;',
  ],
  [
    'lists and functions',
    { id: 'x', style: ['p-4', () => ({ padding: 1 }), null, false] },
    'color: green; padding: 1px;',
  ],
])('%s', (_name, props, expected) => {
  vi.stubGlobal('innerWidth', 800)
  mount(
    <StyleProvider value={configuration}>
      <Styled {...props} />
    </StyleProvider>,
  )
  expect(find('#x').getAttribute('style')).toBe(expected)
})

test('size and theme render only what depends on them', () => {
  vi.stubGlobal('innerWidth', 800)
  const content = [<Styled key="fixed" id="fixed" style="p-4" />, <Styled key="wide" id="wide" style="tablet:p-5" />]
  const draw = mount(<StyleProvider value={configuration}>{content}</StyleProvider>)
  counts.clear()
  resize(700)
  expect(counts.size).toBe(0)
  resize(499)
  expect([...counts]).toEqual([['wide', 1]])
  expect(find('#wide').style.padding).toBe('')
  counts.clear()
  draw(<StyleProvider value={{ ...configuration, utilities: { 'p-4': { padding: 1 } } }}>{content}</StyleProvider>)
  expect([...counts].sort()).toEqual([
    ['fixed', 1],
    ['wide', 1],
  ])
  expect(find('#fixed').style.padding).toBe('1px')
})

const Theme = () => <b>{useTheme()}</b>

test('a region has its own theme, and the page the root’s', () => {
  const region = (mode?: string) => (
    <ThemeStyleProvider.Root mode={mode}>
      <Theme />
      <ThemeStyleProvider mode="dark">
        <Theme />
      </ThemeStyleProvider>
    </ThemeStyleProvider.Root>
  )
  const draw = mount(region('dark'))
  const themes = () => [...document.querySelectorAll('b')].map((b) => b.textContent)
  expect(themes()).toEqual(['dark', 'dark'])
  draw(region())
  expect(themes()).toEqual(['light', 'dark'])
  expect(document.documentElement.style.backgroundColor).toBe('rgb(255, 255, 255)')
})

test('content shows on its screens', () => {
  vi.stubGlobal('innerWidth', 499)
  mount(
    <>
      <View.Tablet complement="narrow">tablet</View.Tablet>
      <View.Laptop complement=" no laptop">laptop</View.Laptop>
      <View.Phone.Fragment> phone</View.Phone.Fragment>
      <View.Breakpoint query="tablet" render={({ matches }) => ` ${matches}`} />
      {View.Text.invoke(' text')}
      {View.Text.invoke(null)}
    </>,
  )
  expect(find('#app-root').textContent).toBe('narrow no laptop phone false text')
  resize(500)
  expect(find('#app-root').textContent).toBe('tablet no laptop true text')
})
