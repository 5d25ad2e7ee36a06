import './global.css'
import { afterEach, expect, test } from 'vitest'
import { emulateMedia } from '../kit/emulate-media'
import { themeConfiguration } from './tailwind-theme'

afterEach(() => document.body.replaceChildren())

/** The computed styles of the elements with a title, by title. */
function look(html: string): Record<string, CSSStyleDeclaration> {
  document.body.innerHTML = html
  const titled = [...document.querySelectorAll<HTMLElement>('[title]')]
  return Object.fromEntries(titled.map((element) => [element.title, getComputedStyle(element)]))
}

const LEVELS = ['rgb(245, 246, 248)', 'rgb(237, 238, 241)', 'rgb(227, 228, 232)', 'rgb(227, 228, 232)']

test('surfaces step up from the nearest base surface', () => {
  const nested = (base: string) =>
    look(
      `<div class="${base}"><i title="a" class="bg-back-next"><i title="b" class="bg-back-next"><i title="c" class="bg-back-next"><i title="d" class="bg-back-next"></i></i></i></i></div>`,
    )
  const colors = (base: string) => Object.values(nested(base)).map((style) => style.backgroundColor)
  expect(colors('bg-back-100')).toEqual(LEVELS)
  expect(colors('bg-back-400"><div class="bg-back-200')).toEqual([...LEVELS.slice(1), LEVELS[3]])
  const { alone } = look('<i title="alone" class="bg-back-next"></i>')
  expect(alone?.backgroundColor).toBe('rgb(255, 255, 255)')
})

test('themes lie side by side, and text on a dark surface is lighter than a fill', () => {
  const styles = look(`
    <div class="dark bg-back-100" title="dark"><b class="text-ink-400" title="text"></b><b class="bg-ink-400" title="fill"></b>
      <div class="light bg-back-100" title="light"><b class="text-ink-400" title="inLight"></b></div>
    </div>
    <i class="dark dark:text-white" title="self"></i><i class="light light:text-white" title="ancestorOnly"></i>`)
  expect(styles.dark?.backgroundColor).toBe('rgb(21, 25, 31)')
  expect(styles.light?.backgroundColor).toBe('rgb(255, 255, 255)')
  expect(styles.text?.color).toBe('rgb(148, 174, 246)')
  expect(styles.fill?.backgroundColor).toBe('rgb(48, 84, 180)')
  expect(styles.inLight?.color).toBe('rgb(48, 84, 180)')
  expect(styles.self?.color).toBe('rgb(255, 255, 255)')
  expect(styles.ancestorOnly?.color).not.toBe('rgb(255, 255, 255)')
})

test('tokens replace the defaults of the framework, and misspelt ones do nothing', () => {
  const { small, none, faded } = look(
    '<i class="text-sm" title="small"></i><i class="bg-yellow-300" title="none"></i><i class="bg-back/50" title="faded"></i>',
  )
  expect([small?.fontSize, none?.backgroundColor]).toEqual(['13px', 'rgba(0, 0, 0, 0)'])
  expect(faded?.backgroundColor).toMatch(/0\.5\)$/)
  const { colors } = themeConfiguration().theme.extend
  expect(Object.keys(colors ?? {})).toHaveLength(96)
  expect(Object.keys(colors ?? {}).filter((name) => name.startsWith('danger'))).toEqual(
    [300, 700, 500, 400, 600].map((step) => `danger-${step}`),
  )
})

test('a finger that pulls down a list at its top keeps the page', () => {
  expect(getComputedStyle(document.documentElement).overscrollBehaviorY).toBe('none')
})

test('with reduced motion nothing flickers: what repeats for ever plays once, and the spinner turns slowly', async () => {
  await emulateMedia('prefers-reduced-motion', 'reduce')
  const { pulse, spin } = look('<i class="animate-pulse" title="pulse"></i><i class="animate-spin" title="spin"></i>')
  expect([pulse?.animationDuration, pulse?.animationIterationCount]).toEqual(['0.001s', '1'])
  expect([spin?.animationDuration, spin?.animationIterationCount]).toEqual(['2.4s', 'infinite'])
  await emulateMedia('prefers-reduced-motion', '')
})
