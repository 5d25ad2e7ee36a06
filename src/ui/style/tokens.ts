import type { CSSProperties } from 'react'

type Value = string | number
type Scale = Readonly<Record<string, Value>>
type StyleTable = Readonly<Record<string, CSSProperties>>
type UtilityTable = Record<string, CSSProperties>

/** `i/n` in lowest terms as percentages, rounded to four decimals. */
function fractionScale(n: number): Scale {
  const divisor = (a: number, b: number): number => (b ? divisor(b, a % b) : a)
  const entries = Array.from({ length: n - 1 }, (_, index) => {
    const i = index + 1
    const common = divisor(i, n)
    return [`${i / common}/${n / common}`, `${Math.round((i / n) * 1e6) / 1e4}%`]
  })
  return Object.fromEntries(entries)
}

function powerOfTwoScale(exponents: readonly number[]): Scale {
  return Object.fromEntries(exponents.map((k) => [k + 1, 2 ** k]))
}

/** Every entry but the zeros, negated, under its key with a leading "-". */
function negativeScale(table: Scale): Scale {
  const entries = Object.entries(table).filter(([, value]) => value)
  return Object.fromEntries(
    entries.map(([key, value]) => [`-${key}`, typeof value === 'number' ? -value : `-${value}`]),
  )
}

const upTo = (count: number) => Array.from({ length: count }, (_, index) => index)

const SPACING_SCALE: Scale = { 0: 0, ...powerOfTwoScale(upTo(7)) }
const SIZE_TOKENS = { xxs: 24, xs: 26, sm: 30, md: 36, lg: 42, xl: 50 } as const
export const SIZE_SCALE: Scale = {
  0: 0,
  full: '100%',
  auto: 'auto',
  fit: 'fit-content',
  ...SIZE_TOKENS,
  ...fractionScale(12),
  ...powerOfTwoScale(upTo(11)),
}
const positivePositions: Scale = { '1/2': '50%', full: '100%', ...SPACING_SCALE }
const POSITION_SCALE: Scale = { ...positivePositions, ...negativeScale(positivePositions) }
const FONT_SIZE_TOKENS = {
  '3xs': 9,
  xxs: 11,
  xs: 12,
  sm: 13,
  md: 15,
  lg: 18,
  xl: 21,
  xxl: 24,
  '3xl': 28,
  '4xl': 32,
} as const

/** Stands in where no theme gives its own colours. */
const COLOR_SCALE: Scale = { black: '#000000', white: '#FFFFFF', transparent: 'rgba(0,0,0,0)' }

const same = (...names: string[]): Scale => Object.fromEntries(names.map((name) => [name, name]))

const SELF = { end: 'flex-end', center: 'center', stretch: 'stretch', start: 'flex-start' }
const SPACE = { around: 'space-around', between: 'space-between' }

const TRANSFORMS: Scale = {
  'rotate-0': 'rotate(0deg)',
  'rotate-1/4': 'rotate(90deg)',
  'rotate-1/2': 'rotate(180deg)',
  'rotate-3/4': 'rotate(270deg)',
  '-rotate-1/4': 'rotate(-90deg)',
  '-rotate-1/2': 'rotate(-180deg)',
  '-rotate-3/4': 'rotate(-270deg)',
  'flip-y': 'scale(1, -1)',
  'flip-x': 'scale(-1, 1)',
  'translate-x-1/2': 'translateX(50%)',
  'translate-y-1/2': 'translateY(50%)',
  '-translate-x-1/2': 'translateX(-50%)',
  '-translate-y-1/2': 'translateY(-50%)',
  'translate-x': 'translateX(100%)',
  'translate-y': 'translateY(100%)',
  '-translate-x': 'translateX(-100%)',
  '-translate-y': 'translateY(-100%)',
  'translate-xy-1/2': 'translateX(50%) translateY(50%)',
  '-translate-xy-1/2': 'translateX(-50%) translateY(-50%)',
}

const SHADOWS: Readonly<Record<string, string>> = {
  none: 'none',
  xs: '0 2px 2px 0 rgba(0,0,0,0.07), 0 3px 1px -2px rgba(0,0,0,0.06), 0 1px 5px 0 rgba(0,0,0,0.1)',
  sm: '0 2px 2px 0 rgba(0,0,0,0.14), 0 3px 1px -2px rgba(0,0,0,0.12), 0 1px 5px 0 rgba(0,0,0,0.2)',
  md: '0 4px 5px 0 rgba(0,0,0,0.14), 0 1px 10px 0 rgba(0,0,0,0.12), 0 2px 4px -1px rgba(0,0,0,0.3)',
  lg: '0 8px 17px 2px rgba(0,0,0,0.14), 0 3px 14px 2px rgba(0,0,0,0.12), 0 5px 5px -3px rgba(0,0,0,0.2)',
  xl: '0 16px 24px 2px rgba(0,0,0,0.14), 0 6px 30px 5px rgba(0,0,0,0.12), 0 8px 10px -7px rgba(0,0,0,0.2)',
}

const sides = (letter: string, side: 'Top' | 'Bottom' | 'Left' | 'Right'): StyleTable => ({
  [`border-${letter}`]: { [`border${side}Width`]: 1, [`border${side}Style`]: 'solid' },
  [`border-${letter}-none`]: { [`border${side}Width`]: 0 },
})

/** Utilities that are no single token of a table. */
const GLOBALS: StyleTable = {
  'flex-1': { order: 1 },
  'flex-2': { order: 2 },
  'flex-3': { order: 3 },
  'flex-flex': { flexGrow: 1, flexShrink: 1 },
  'flex-stiff': { flexGrow: 0, flexShrink: 0 },
  box: { boxSizing: 'border-box' },
  'box-content': { boxSizing: 'content-box' },
  full: { width: '100%', height: '100%' },
  border: { borderWidth: 1, borderStyle: 'solid' },
  ...sides('b', 'Bottom'),
  ...sides('t', 'Top'),
  ...sides('l', 'Left'),
  ...sides('r', 'Right'),
  'flex-center': { display: 'flex', alignItems: 'center', justifyContent: 'center' },
  'absolute-center': { top: '50%', left: '50%', transform: 'translate(-50%, -50%)' },
  'absolute-x-center': { left: '50%', transform: 'translateX(-50%)' },
  'absolute-y-center': { top: '50%', transform: 'translateY(-50%)' },
  'absolute-fill': { top: 0, left: 0, right: 0, bottom: 0 },
  'text-ellipsis': { overflow: 'hidden', textOverflow: 'ellipsis' },
  'text-clip': { overflow: 'hidden', textOverflow: 'clip' },
  'text-wrap-none': { whiteSpace: 'nowrap' },
  'text-wrap': { whiteSpace: 'initial' },
  'text-line-break': { whiteSpace: 'pre-line' },
  'text-break': { wordBreak: 'break-word' },
  'events-none': { pointerEvents: 'none' },
  'events-all': { pointerEvents: 'all' },
  'cursor-auto': { cursor: 'auto' },
  'cursor-default': { cursor: 'default' },
  'cursor-grab': { cursor: 'grab' },
  'cursor-normal': { cursor: 'normal' },
  'cursor-pointer': { cursor: 'pointer' },
  'cursor-not-allowed': { cursor: 'not-allowed' },
  center: { alignItems: 'center', justifyContent: 'center' },
  'flex-scroll': { overflowX: 'hidden' },
  'flex-scroll-x': { overflowY: 'hidden' },
  'overflow-y-hidden': { overflowY: 'hidden' },
  'bg-cover': { backgroundSize: 'cover' },
  'fill-current': { fill: 'currentColor' },
  'user-select-none': { userSelect: 'none' },
  'g-x': { gap: '0.3em' },
  'g-y': { gap: '0.8em' },
  'origin-center': { transformOrigin: 'center center' },
}

interface TokenOptions {
  sizes?: Scale
  colors?: Scale
  spacings?: Scale
  positions?: Scale
}

function defaultTables({
  sizes = SIZE_SCALE,
  colors = COLOR_SCALE,
  spacings = SPACING_SCALE,
  positions = POSITION_SCALE,
}: TokenOptions) {
  const lineHeights = Object.entries(FONT_SIZE_TOKENS).map(([key, size]) => [key, `${size + 8}px`])
  const flexFactor = { '': 1, 1: 1, 0: 0, none: 0 }
  return {
    display: { ...same('flex', 'grid', 'block', 'inline', 'inline-block'), hidden: 'none' },
    width: sizes,
    maxWidth: sizes,
    minWidth: sizes,
    height: sizes,
    maxHeight: sizes,
    minHeight: sizes,
    flexBasis: sizes,
    overflow: same('scroll', 'hidden', 'visible'),
    shadow: Object.fromEntries(Object.entries(SHADOWS).map(([key, boxShadow]) => [key, { boxShadow }])) as StyleTable,
    textColor: colors,
    borderColor: colors,
    backgroundColor: colors,
    gap: spacings,
    padding: spacings,
    margin: { auto: 'auto', ...spacings, ...negativeScale(spacings) },
    opacity: { 0: 0, 1: 1 },
    borderRadius: { none: 0, xs: 1, sm: 2, md: 4, lg: 8, xl: 12, full: 9999 },
    borderWidth: { 0: 0, 1: 1, 2: 2, 3: 4 },
    borderStyle: same('solid', 'dashed', 'dotted'),
    flexDirection: { row: 'row', col: 'column', 'row-reverse': 'row-reverse', 'col-reverse': 'column-reverse' },
    justifyContent: { end: 'flex-end', center: 'center', start: 'flex-start', evenly: 'space-evenly', ...SPACE },
    justifySelf: SELF,
    alignSelf: SELF,
    alignItems: { ...SELF, baseline: 'baseline' },
    alignContent: { ...SELF, ...SPACE },
    fontStyle: { 'style-normal': 'normal', italic: 'italic' },
    fontWeight: {
      thin: 100,
      'ultra-light': 200,
      light: 300,
      regular: 400,
      medium: 500,
      semibold: 600,
      bold: 700,
      heavy: 800,
      black: 900,
    },
    lineHeight: {
      none: '',
      tight: 1.25,
      snug: 1.375,
      normal: 1.5,
      relaxed: 1.625,
      loose: 2,
      ...Object.fromEntries(lineHeights),
    },
    fontSize: FONT_SIZE_TOKENS,
    textAlign: { 'align-auto': 'auto', ...same('left', 'right', 'center', 'justify') },
    textDecoration: {
      'text-line-none': 'none',
      ...same('underline', 'line-through'),
      'underline-through': 'underline line-through',
    },
    textTransform: { 'text-transform-none': 'none', ...same('uppercase', 'lowercase', 'capitalize') },
    flexWrap: { wrap: 'wrap', 'no-wrap': 'nowrap' },
    flexGrow: flexFactor,
    flexShrink: flexFactor,
    zIndex: { 0: 0, 10: 10, 20: 20, 30: 30, 40: 40, 50: 50, auto: 'auto' },
    position: same('sticky', 'relative', 'absolute', 'fixed'),
    top: positions,
    left: positions,
    right: positions,
    bottom: positions,
    transition: { '': 'all ease-in-out 250ms', none: 'none' } as Scale,
    transform: TRANSFORMS,
    globals: GLOBALS,
  }
}

type TokenTable = keyof ReturnType<typeof defaultTables>
export type StyleTokens = { readonly [Table in TokenTable]: Readonly<Record<string, Value | CSSProperties>> | null }

/** The tables from which the utilities are made; an override replaces its whole table, null empties it. */
export function createStyleTokens(overrides: TokenOptions & Partial<StyleTokens> = {}): StyleTokens {
  const { sizes, colors, spacings, positions, ...tables } = overrides
  return { ...defaultTables({ sizes, colors, spacings, positions }), ...tables }
}

/** "m" and "-4" make "-m-4"; an empty part leaves the other alone. */
function joinUtilityName(prefix: string, key: string): string {
  if (!prefix || !key) return prefix || key
  return key.startsWith('-') ? `-${prefix}${key}` : `${prefix}-${key}`
}

type Builder = (tokens: StyleTokens) => UtilityTable

function propertyBuilder(
  properties: string | readonly string[],
  prefix: string,
  tokenKey = properties as TokenTable,
): Builder {
  const names = typeof properties === 'string' ? [properties] : properties
  return (tokens) =>
    Object.fromEntries(
      Object.entries(tokens[tokenKey] ?? {}).map(([key, value]) => [
        joinUtilityName(prefix, key),
        Object.fromEntries(names.map((name) => [name, value])),
      ]),
    )
}

function directBuilder(name: TokenTable): Builder {
  return (tokens) =>
    Object.fromEntries(
      Object.entries(tokens[name] ?? {}).map(([key, value]) => [`${name}-${key}`, value]),
    ) as UtilityTable
}

function combineBuilders(...builders: Builder[]): Builder {
  return (tokens) => Object.assign({}, ...builders.map((build) => build(tokens)))
}

const SIDES = { t: 'Top', l: 'Left', r: 'Right', b: 'Bottom' } as const
const CORNERS = { tl: 'TopLeft', tr: 'TopRight', bl: 'BottomLeft', br: 'BottomRight' } as const
const ROUNDED_SIDES = { t: ['tl', 'tr'], l: ['tl', 'bl'], r: ['tr', 'br'], b: ['bl', 'br'] } as const
const radius = (corner: keyof typeof CORNERS) => `border${CORNERS[corner]}Radius`

const borderSides = Object.entries(SIDES).flatMap(([letter, side]) => [
  propertyBuilder(`border${side}Color`, `border-${letter}`, 'borderColor'),
  propertyBuilder(`border${side}Width`, `border-${letter}`, 'borderWidth'),
])
const corners = (Object.keys(CORNERS) as (keyof typeof CORNERS)[]).map((corner) =>
  propertyBuilder(radius(corner), `rounded-${corner}`, 'borderRadius'),
)
const roundedSides = Object.entries(ROUNDED_SIDES).map(([side, both]) =>
  propertyBuilder(both.map(radius), `rounded-${side}`, 'borderRadius'),
)
function spacing(letter: 'm' | 'p', name: 'margin' | 'padding'): Builder[] {
  return [
    propertyBuilder(name, letter),
    ...Object.entries(SIDES).map(([side, word]) => propertyBuilder(`${name}${word}`, `${letter}${side}`, name)),
    propertyBuilder([`${name}Left`, `${name}Right`], `${letter}x`, name),
    propertyBuilder([`${name}Top`, `${name}Bottom`], `${letter}y`, name),
  ]
}

// The order counts: a later builder replaces an earlier one's utility of the same name.
const buildProperties = combineBuilders(
  propertyBuilder('transition', 'transition'),
  ...['transform', 'position', 'display', 'textTransform', 'textDecoration'].map((name) => propertyBuilder(name, '')),
  propertyBuilder('opacity', 'opacity'),
  propertyBuilder('color', 'text', 'textColor'),
  propertyBuilder('fontSize', 'text'),
  propertyBuilder('textAlign', 'text'),
  propertyBuilder('backgroundColor', 'bg'),
  ...['borderColor', 'borderStyle', 'borderWidth'].map((name) => propertyBuilder(name, 'border')),
  ...borderSides,
  propertyBuilder('borderRadius', 'rounded'),
  ...corners,
  ...roundedSides,
  propertyBuilder('flexDirection', 'flex'),
  propertyBuilder('flexWrap', 'flex'),
  propertyBuilder('justifyContent', 'justify'),
  propertyBuilder('justifySelf', 'justify-self'),
  propertyBuilder('alignItems', 'items'),
  propertyBuilder('alignSelf', 'self'),
  propertyBuilder('alignContent', 'content'),
  propertyBuilder('flexGrow', 'flex-grow'),
  propertyBuilder('flexShrink', 'flex-shrink'),
  propertyBuilder('zIndex', 'z'),
  ...['top', 'left', 'right', 'bottom'].map((name) => propertyBuilder(name, name)),
  propertyBuilder('width', 'w'),
  propertyBuilder('minWidth', 'min-w'),
  propertyBuilder('maxWidth', 'max-w'),
  propertyBuilder('height', 'h'),
  propertyBuilder('minHeight', 'min-h'),
  propertyBuilder('maxHeight', 'max-h'),
  propertyBuilder('flexBasis', 'flex-basis'),
  propertyBuilder('overflow', 'overflow'),
  directBuilder('shadow'),
  propertyBuilder('gap', 'g'),
  ...spacing('m', 'margin'),
  ...spacing('p', 'padding'),
  propertyBuilder('fontStyle', 'font'),
  propertyBuilder('fontWeight', 'font'),
  propertyBuilder('lineHeight', 'leading'),
)

/** Utility name to style. What the table "globals" holds wins over everything built. */
export function UTILITY_CLASS_MAP(tokens: StyleTokens): UtilityTable {
  return { ...buildProperties(tokens), ...(tokens.globals as StyleTable | null) }
}
