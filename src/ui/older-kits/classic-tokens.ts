import { SHARED_COLORS, THEME_COLORS } from '../style/token-table'

type Tokens = Readonly<Record<`--${string}`, string>>

const named = (values: readonly (readonly [name: string, value: string])[]): Tokens =>
  Object.fromEntries(values.map(([name, value]) => [`--${name}`, value]))

/** "--name-1", "--name-2" and so on */
const steps = (prefix: string, values: readonly (string | number)[]): Tokens =>
  named(values.map((value, index) => [`${prefix}${index + 1}`, typeof value === 'number' ? `${value}px` : value]))

const doubling = (start: number, count: number) => Array.from({ length: count }, (_, index) => start * 2 ** index)

const SPACINGS = [
  'extra-small',
  'small',
  'medium',
  'large',
  'extra-large',
  'extra-extra-large',
  'extra-extra-extra-large',
]
const spacings = doubling(4, SPACINGS.length).flatMap((pixels, index) => [
  [`spacing-${SPACINGS[index]}`, `${pixels}px`] as const,
  [`-spacing-${SPACINGS[index]}`, `-${pixels}px`] as const,
])

const heights = doubling(8, 7)
const paddedHeights = heights
  .slice(2)
  .map((height, index) => [`height-${index + 3}-padded`, `${height + 32}px`] as const)

const shared = SHARED_COLORS
const { light } = THEME_COLORS

/** The values of the classic style sheet under the names of its variables. Colours come from the one table of the look. */
export const DESIGN_TOKENS: Tokens = {
  '--breakpoint-not-small': 'screen and (min-width: 552px)',
  '--breakpoint-medium': 'screen and (min-width: 1024px)',
  '--breakpoint-large': 'screen and (min-width: 1440px)',
  '--spacing-none': '0px',
  ...named(spacings),
  ...steps('width-', doubling(8, 9)),
  '--layout-width-08': '320px',
  '--layout-width-1': '375px',
  '--height-05': '4px',
  ...steps('height-', heights),
  ...named(paddedHeights),
  '--grey-0': '#F1F1F5',
  ...steps('grey-', [
    ...[shared['grey-50'], shared['grey-200'], shared['grey-300'], shared['grey-400']],
    ...[shared['grey-500'], shared['grey-600'], shared['grey-700'], shared['grey-800']],
  ]),
  '--grey-dark': '#31343a',
  '--bblue': light['shade-800'],
  '--bblue-hover': shared['grey-700'],
  '--primary': shared['ink-500'],
  '--primary-hover': '#1F3674',
  '--success': shared['lime-500'],
  '--success-light-2': '#8DD4BA',
  '--danger': light['danger-400'],
  '--brand': '#E8404E',
  '--white': '#FFFFFF',
  '--light': '#FBFAF8',
  '--classic-grey': '#F3F6FC',
  '--highlight-primary': 'rgba(39,109,215,0.1)',
  ...steps('bw', [1, 2, 3, 4, 5]),
  ...steps('fw', ['400', '500', '600', '700', '800']),
  '--fw-sb': '500',
  '--fw-b': '600',
  ...steps('fs', [11, 13, 15, 18, 24, 28]),
  ...steps('line-height-', [11, 16, 32, 64, 128, 256]),
}
