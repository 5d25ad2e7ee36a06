import { type ComponentProps, type CSSProperties, type ReactNode, useEffect } from 'react'
import { DEVICE_BREAKPOINTS } from '@/core/platform/screen-breakpoints'
import { cx } from './class-names'
import { StyleProvider } from './engine'
import type { EngineConfiguration, ThemeName } from './style-values'
import { SHARED_COLORS, THEME_COLORS } from './token-table'
import { createStyleTokens, SIZE_SCALE, type StyleTokens, UTILITY_CLASS_MAP } from './tokens'

type Palette = Readonly<Record<string, string>>
type Utilities = Readonly<Record<string, CSSProperties>>

const shared = SHARED_COLORS
const { light, dark } = THEME_COLORS

const THEME_DIRECTIVES: NonNullable<EngineConfiguration['directives']> = {
  dark: ({ theme }) => theme === 'dark',
  light: ({ theme }) => theme === 'light',
  projects: () => false,
}

const BRAND_COLORS = {
  brand: shared['lime-500'],
  'brand-dark': shared['ink-500'],
  'brand-light': '#5AE284',
} as const

export const BASE_COLORS = {
  white: 'rgb(255,255,255)',
  black: 'rgb(0,0,0)',
  transparent: 'rgba(0,0,0,0)',
  'emphasize-1': light['ink-50'],
  'emphasize-2': light['ink-100'],
  primary: shared['color-primary'],
  'primary-light': '#1F3674',
  'primary-dark': 'rgb(35,98,193)',
  success: 'rgb(0,192,131)',
  'success-dark': 'rgb(0,167,114)',
  'success-light': 'rgb(0,207,141)',
  danger: 'rgb(230,86,61)',
  'danger-light': 'rgb(255,136,102)',
  'danger-dark': 'rgb(215,47,0)',
  ink: shared['ink-500'],
  'ink-700': shared['ink-700'],
  'ink-600': shared['ink-600'],
  'ink-400': shared['ink-400'],
  'ink-300': shared['ink-300'],
  'ink-200': shared['ink-200'],
  'ink-100': light['ink-100'],
  'ink-50': light['ink-50'],
  carmine: shared['carmine-400'],
  'carmine-dark': shared['carmine-500'],
  'carmine-light': shared['carmine-300'],
  yellow: shared['yellow-400'],
  'yellow-dark': shared['yellow-500'],
  'yellow-light': shared['yellow-200'],
  ...BRAND_COLORS,
} as const

/** drop-2 is the page. The shades run from the page's tone to the text's, in either theme. */
const THEME_PALETTES = {
  light: {
    'drop-1': shared['grey-50'],
    'drop-2': light['back-100'],
    'shade-0': shared['grey-100'],
    'shade-1': shared['grey-200'],
    'shade-2': shared['grey-300'],
    'shade-3': shared['grey-400'],
    'shade-4': shared['grey-500'],
    'shade-5': shared['grey-700'],
    'shade-6': light['shade-800'],
    'shade-7': shared['grey-800'],
    secondary: shared['ink-500'],
    'secondary-2': '#113A8E',
    'ink-50': light['ink-50'],
    'ink-100': light['ink-100'],
    gray: shared['grey-200'],
  },
  dark: {
    'drop-1': dark['back-200'],
    'drop-2': dark['back-100'],
    'shade-0': '#303030',
    'shade-1': shared['grey-700'],
    'shade-2': shared['grey-500'],
    'shade-3': shared['grey-400'],
    'shade-4': shared['grey-300'],
    'shade-5': shared['grey-200'],
    'shade-6': dark['shade-900'],
    'shade-7': '#FFFFFF',
    secondary: dark['shade-900'],
    'secondary-2': '#113A8E',
    'ink-50': dark['ink-50'],
    'ink-100': dark['ink-100'],
    gray: shared['grey-600'],
  },
} as const

const EXTRA_COLOR_CONSTANTS = {
  yellow: shared['yellow-200'],
  darkBlue: shared['ink-500'],
  'yellow-dark': shared['yellow-500'],
  'danger-focus': '#FEF6F6',
  highlight: 'rgba(255,215,0,0.2)',
} as const

/** Three layers of black: offset, blur and spread of each. */
function layeredShadow(key: string, lit: string, near: string): CSSProperties {
  return { boxShadow: `${key} rgb(0 0 0 / 22%), ${lit} rgb(0 0 0 / 16%), ${near} rgb(0 0 0 / 28%)` }
}

const THEME_SHADOWS: Record<ThemeName, Utilities> = {
  light: {
    'shadow-xs': { boxShadow: '0 1px 3px 2px rgba(21, 25, 31, 0.1)' },
    'shadow-sm': { boxShadow: '0 3px 6px 2px rgba(21, 25, 31, 0.15)' },
    'shadow-md': { boxShadow: '0px 2px 10px rgba(0, 0, 0, 0.25)' },
  },
  dark: {
    'shadow-xs': layeredShadow('0px 1px 1px 0px', '0px 2px 1px -1px', '0px 1px 3px 0px'),
    'shadow-sm': layeredShadow('0px 2px 2px 0px', '0px 3px 1px -2px', '0px 1px 5px 0px'),
    'shadow-md': layeredShadow('0px 8px 10px 1px', '0px 3px 14px 2px', '0px 5px 5px -3px'),
  },
}

const PAINTED = ['background-color', 'border-color', 'color', 'stroke', 'fill']
const paint = [
  ...PAINTED.map((property) => `${property} ease-in-out 250ms`),
  'box-shadow ease-in-out 100ms',
  'transform ease-in-out 250ms',
  'opacity ease-in-out 250ms',
].join(', ')

const CSS_TRANSITIONS = {
  paint,
  none: 'none',
  slow: 'all ease-in-out 250ms',
  quick: 'all ease-in-out 200ms',
  '': 'all ease-in-out 250ms',
  'bg-quick': `${paint}, background ease-in-out 200ms`,
  bg: paint,
  'transform-quick': 'transform ease-in-out 200ms',
  perf: 'opacity ease-in-out 250ms, transform ease-in-out 250ms',
} as const

function insetRingShadow(color: string): CSSProperties {
  return { boxShadow: `inset 0px 0px 0px 2px ${color}` }
}

/** A ring in the colour with a gap inside it. The gap is laid five times, so that nothing shines through its edge. */
function outlineRingShadow(color: string, gap = 'white'): CSSProperties {
  const layers = [...Array.from({ length: 5 }, () => `0px 0px 0px 2px ${gap}`), `0px 0px 0px 4px ${color}`]
  return { boxShadow: layers.join(', ') }
}

function ringUtilities(palette: Palette, gap: string | undefined): Utilities {
  const entries = ['brand', 'primary', 'danger', 'success'].flatMap((key) => {
    const inline = insetRingShadow(String(palette[key]))
    const outline = outlineRingShadow(String(palette[key]), gap)
    return [
      [`shadow-inline-${key}`, inline],
      [`shadow-inline-thin${key}`, inline],
      [`shadow-outline-${key}`, outline],
      [`shadow-outline-thin${key}`, outline],
    ]
  })
  return Object.fromEntries(entries)
}

type TokenOverrides = NonNullable<Parameters<typeof createStyleTokens>[0]>

/** The utility table of a palette. */
function buildThemeValue(
  palette: Palette,
  extraUtilities: Utilities,
  mapper: (tokens: TokenOverrides) => TokenOverrides = (tokens) => tokens,
): Record<string, CSSProperties> {
  const globals: StyleTokens['globals'] = {
    ...createStyleTokens().globals,
    ...extraUtilities,
    ...ringUtilities(palette, palette['drop-2']),
    'border-color-inherit': { borderColor: 'inherit', transition: 'none' },
    'outline-none': { outlineWidth: 0 },
    'shadow-inline': insetRingShadow(String(palette.primary)),
    'shadow-outline': outlineRingShadow(String(palette.primary), palette['drop-1']),
    'shadow-input': { boxShadow: 'none' },
    'transform-center': { transformOrigin: '50% 50%' },
    'max-h-inherit': { maxHeight: 'inherit' },
  }
  return UTILITY_CLASS_MAP(
    createStyleTokens(
      mapper({
        fontWeight: { thin: '300', regular: '400', semibold: '600', bold: '600', heavy: '700' },
        colors: palette,
        transition: CSS_TRANSITIONS,
        globals,
      }),
    ),
  )
}

function themeConfiguration(theme: ThemeName, blend: 'darken' | 'lighten'): EngineConfiguration {
  const palette = THEME_PALETTES[theme]
  const addBlend = (tokens: TokenOverrides) => ({
    ...tokens,
    globals: { ...tokens.globals, blend: { mixBlendMode: blend } },
  })
  // Thousands of entries, which most screens do without.
  let utilities: ReturnType<typeof buildThemeValue> | undefined
  return {
    directives: THEME_DIRECTIVES,
    breakpoints: DEVICE_BREAKPOINTS,
    globals: { theme },
    utilities(name) {
      utilities ??= buildThemeValue({ ...BASE_COLORS, ...palette }, THEME_SHADOWS[theme], addBlend)
      return utilities[name]
    },
    constants: { '': { ...SIZE_SCALE, ...EXTRA_COLOR_CONSTANTS, ...BASE_COLORS, ...palette }, color: palette },
  }
}

export const THEMES: Record<ThemeName, EngineConfiguration> = {
  dark: themeConfiguration('dark', 'darken'),
  light: themeConfiguration('light', 'lighten'),
}

type Mode = { mode?: string | null }

const themeOf = (mode: Mode['mode']): ThemeName => (mode === 'dark' ? 'dark' : 'light')

/** Classes of the application's root element; see app-root in global.css. */
export const ROOT_CLASSES = { root: 'app-root', lightScrollbar: 'light-scrollbar' } as const

/** The element in which the application lives, and all that floats over it. */
export function RootStyleProvider({ mode, className, children, ...rest }: Mode & ComponentProps<'div'>) {
  const theme = themeOf(mode)
  useEffect(() => {
    document.documentElement.style.backgroundColor = THEME_PALETTES[theme]['drop-2']
  }, [theme])
  return (
    <div {...rest} id="app-root" className={cx(ROOT_CLASSES.root, className)}>
      <StyleProvider value={THEMES[theme]}>{children}</StyleProvider>
    </div>
  )
}

function ThemeRegion({ mode, children }: Mode & { children?: ReactNode }) {
  return <StyleProvider value={THEMES[themeOf(mode)]}>{children}</StyleProvider>
}

/** Puts a theme in force for what is inside, whatever the theme around it. */
export const ThemeStyleProvider = Object.assign(ThemeRegion, { Root: RootStyleProvider })
