import { expect, test } from 'vitest'
import { BASE_COLORS, THEMES } from './themes'
import { createStyleTokens, UTILITY_CLASS_MAP } from './tokens'

const utilities = UTILITY_CLASS_MAP(createStyleTokens({ opacity: null }))

test.each([
  ['w-1/2', { width: '50%' }],
  ['w-1/12', { width: '8.3333%' }],
  ['h-md', { height: 36 }],
  ['m-auto', { margin: 'auto' }],
  ['-m-3', { margin: -4 }],
  ['-left-full', { left: '-100%' }],
  ['-top-1/2', { top: '-50%' }],
  ['px-4', { paddingLeft: 8, paddingRight: 8 }],
  ['border-3', { borderWidth: 4 }],
  ['text-md', { fontSize: 15 }],
  ['leading-md', { lineHeight: '23px' }],
  ['flex-grow', { flexGrow: 1 }],
  ['flex-col', { flexDirection: 'column' }],
  ['flex-1', { order: 1 }],
  ['rounded-t-lg', { borderTopLeftRadius: 8, borderTopRightRadius: 8 }],
  ['hidden', { display: 'none' }],
  ['-m-0', undefined],
  ['opacity-1', undefined],
])('%s', (name, style) => {
  expect(utilities[name]).toEqual(style)
})

test('the themes differ where they must', () => {
  const lookIn = (theme: 'light' | 'dark') => THEMES[theme].utilities as (name: string) => object
  const look = (name: string) => [lookIn('light')(name), lookIn('dark')(name)]
  expect(look('bg-shade-0')).toEqual([{ backgroundColor: '#F1F1F1' }, { backgroundColor: '#303030' }])
  expect(look('text-ink-100')).toEqual([{ color: '#D7DFF4' }, { color: '#3054B4' }])
  expect(look('blend')).toEqual([{ mixBlendMode: 'lighten' }, { mixBlendMode: 'darken' }])
  expect(look('font-bold')).toEqual([{ fontWeight: '600' }, { fontWeight: '600' }])
  expect(look('shadow-inline-danger')[0]).toEqual({ boxShadow: `inset 0px 0px 0px 2px ${BASE_COLORS.danger}` })
})
