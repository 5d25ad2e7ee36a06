/**
 * Every value of the look, once. The style sheet's variables, the utility classes and the style engine's palettes are
 * all made from this table, so a colour that changes here changes everywhere.
 */

/** Sizes, corners and times, under the names that their CSS variables have. */
export const SCALE = {
  'text-3xs': '0.625rem',
  'text-2xs': '0.6875rem',
  'text-xs': '0.75rem',
  'text-sm': '0.8125rem',
  'text-base': '0.875rem',
  'text-md': '0.875rem',
  'text-lg': '0.9375rem',
  'text-xl': '1rem',
  'text-2xl': '1.125rem',
  'text-3xl': '1.375rem',
  'text-4xl': '1.5rem',
  'radius-xs': '0.2rem',
  'radius-sm': '0.24rem',
  'radius-md': '0.28rem',
  'radius-lg': '0.32rem',
  'radius-xl': '0.36rem',
  'radius-2xl': '0.44rem',
  'duration-press': '80ms',
  'duration-popup': '100ms',
  'duration-tint': '150ms',
  'duration-panel': '200ms',
  'duration-paint': '250ms',
  'duration-move': '300ms',
  'ease-glide': 'cubic-bezier(0.2, 0, 0, 1)',
  'ease-spring': 'cubic-bezier(0.2, 1.2, 0.75, 1.2)',
  'shadow-md': '1px 4px 15px 0px #00000033',
} as const

/** Colours that are the same in both themes. */
export const SHARED_COLORS = {
  'grey-50': '#F9F9F9',
  'grey-100': '#F1F1F1',
  'grey-200': '#DEDEE1',
  'grey-300': '#CACBCE',
  'grey-400': '#878E97',
  'grey-500': '#626975',
  'grey-600': '#3E4554',
  'grey-700': '#2B313C',
  'grey-800': '#15191F',

  // The colour of acting: 400 fills the main button, 500 is the brand's navy.
  'ink-200': '#C7D2F0',
  'ink-300': '#5E7ED4',
  'ink-400': '#3054B4',
  'ink-500': '#14234B',
  'ink-600': '#0D1631',
  'ink-700': '#070D1C',

  // Done, on, shared by me.
  'lime-50': '#EEFBF3',
  'lime-100': '#D5F5E1',
  'lime-200': '#B0EBC8',
  'lime-300': '#74D688',
  'lime-400': '#3CC47C',
  'lime-500': '#23A868',
  'lime-600': '#117645',
  'lime-700': '#0F683D',

  // Errors.
  'carmine-50': '#FFF1F1',
  'carmine-100': '#FFDCDD',
  'carmine-200': '#FFC2C3',
  'carmine-300': '#FF8F91',
  'carmine-400': '#FF7578',
  'carmine-500': '#FF4C50',
  'carmine-600': '#D8282E',
  'carmine-700': '#B21F25',

  // Warnings and private layers.
  'orange-50': '#FFF5EB',
  'orange-100': '#FFE5CD',
  'orange-200': '#FFCFA3',
  'orange-300': '#FFB36B',
  'orange-400': '#F3933A',
  'orange-500': '#E07A16',
  'orange-600': '#C25F0A',
  'orange-700': '#A04D08',

  'yellow-50': '#FFFBE6',
  'yellow-100': '#FFF4BF',
  'yellow-200': '#FFE557',
  'yellow-400': '#FFCD00',
  'yellow-500': '#EDAE00',
  'yellow-600': '#A67500',
  'yellow-700': '#855E00',

  'aqua-50': '#EAFAFD',
  'aqua-100': '#CBF2F9',
  'aqua-200': '#9FE5F1',
  'aqua-300': '#63CFE2',
  'aqua-400': '#2CB3CB',
  'aqua-500': '#1596AE',
  'aqua-600': '#0F7A8F',
  'aqua-700': '#0C6577',

  'lavender-50': '#F5F2FD',
  'lavender-100': '#E9E2FB',
  'lavender-200': '#D5C8F7',
  'lavender-300': '#B7A0F0',
  'lavender-400': '#9878E6',
  'lavender-500': '#7C55D6',
  'lavender-600': '#653FBC',
  'lavender-700': '#4F2F99',

  'cloud-100': '#0F70B0',
  negative: '#C42B31',
  'color-primary': '#219DE3',
} as const

/** Colours that change with the theme. back-100 to 400 are the surfaces, desk is the table that paper lies on. */
export const THEME_COLORS = {
  light: {
    'back-100': '#FFFFFF',
    'back-200': '#F5F6F8',
    'back-300': '#EDEEF1',
    'back-400': '#E3E4E8',
    desk: '#DEDEE2',
    'shade-50': '#F9F9F9',
    'shade-55': '#F1F1F1',
    'shade-100': '#DEDEE1',
    'shade-200': '#CACBCE',
    'shade-300': '#A8ACB4',
    'shade-400': '#878E97',
    'shade-500': '#626975',
    'shade-600': '#3E4554',
    'shade-700': '#2B313C',
    'shade-800': '#212730',
    'shade-900': '#15191F',
    'ink-50': '#F7F9FD',
    'ink-55': '#EBF0FB',
    'ink-100': '#D7DFF4',
    'primary-400': '#2B4FAD',
    'primary-500': '#3D63C8',
    'secondary-500': '#5E7ED4',
    'tertiary-500': '#2B4CA6',
    'tertiary-800': '#E4EAF9',
    'color-secondary': '#14234B',
    'success-400': '#00A772',
    'success-500': '#007651',
    'success-600': '#006847',
    'success-700': '#00563B',
    'danger-300': '#FFAA91',
    'danger-400': '#E6563D',
    'danger-500': '#C4341C',
    'danger-600': '#AC2A14',
    'danger-700': '#8C210E',
  },
  dark: {
    'back-100': '#15191F',
    'back-200': '#212730',
    'back-300': '#2B313C',
    'back-400': '#383F4C',
    desk: '#262C36',
    'shade-50': '#0D0F13',
    'shade-55': '#1B2027',
    'shade-100': '#2B313C',
    'shade-200': '#3E4554',
    'shade-300': '#5C6370',
    'shade-400': '#656C7A',
    'shade-500': '#6E7583',
    'shade-600': '#878E97',
    'shade-700': '#CACBCE',
    'shade-800': '#DEDEE1',
    'shade-900': '#F1F3F5',
    'ink-50': '#14234B',
    'ink-55': '#203774',
    'ink-100': '#3054B4',
    'primary-400': '#9BB4F8',
    'primary-500': '#7C98EC',
    'secondary-500': '#7C98EC',
    'tertiary-500': '#ABBFF6',
    'tertiary-800': '#1F2E58',
    'color-secondary': '#F1F3F5',
    'success-400': '#00CF8D',
    'success-500': '#00C083',
    'success-600': '#00A772',
    'success-700': '#007A54',
    'danger-300': '#FFB29B',
    'danger-400': '#FF9678',
    'danger-500': '#FF8063',
    'danger-600': '#E6563D',
    'danger-700': '#C4341C',
  },
} as const

/**
 * These colours serve as a fill under white text and as text or line. On a dark surface no single value does both, so
 * text and lines take this lighter step there, while an element that is filled keeps the deep one.
 */
const DARK_TEXT_COLORS = {
  'ink-400': '#94AEF6',
  'ink-500': '#C7D2F0',
  'lime-600': '#3CC47C',
  'cloud-100': '#5CBAF1',
  negative: '#FF7578',
} as const

/** Text 100 to 300, control edges 400, hairlines 500: hue, saturation, lightness. Surfaces move the lightness. */
const FOREGROUND = {
  light: {
    contrastFactor: -0.8,
    steps: { 100: [216, 19, 10], 200: [221, 14, 29], 300: [218, 9, 41], 400: [219, 8, 56], 500: [228, 7, 88] },
  },
  dark: {
    contrastFactor: 1.8,
    steps: { 100: [210, 17, 95], 200: [220, 8, 79], 300: [219, 9, 61], 400: [220, 10, 43], 500: [218, 15, 21] },
  },
} as const

/** What floats casts a shadow; the light stands above and slightly left. */
const ELEVATIONS = {
  light: {
    'elevation-sm': '1px 4px 15px rgb(0 0 0 / 0.2)',
    'elevation-md': '3px 8px 22px rgb(21 25 31 / 0.15)',
    'elevation-lg': '3px 15px 32px rgb(21 25 31 / 0.15)',
    'elevation-xl': '3px 15px 48px rgb(21 25 31 / 0.2)',
  },
  dark: {
    'elevation-sm': '1px 4px 15px rgb(0 0 0 / 0.4)',
    'elevation-md': '1px 8px 22px rgb(0 0 0 / 0.4)',
    'elevation-lg': '3px 15px 32px rgb(0 0 0 / 0.4)',
    'elevation-xl': '3px 15px 48px rgb(0 0 0 / 0.4)',
  },
} as const

/** "#3054B4" as "48 84 180": channels let every use set its own opacity. */
function channels(hex: string): string {
  const value = Number.parseInt(hex.slice(1), 16)
  return `${value >> 16} ${(value >> 8) & 255} ${value & 255}`
}

type Variables = Record<string, string>

function named(
  values: Readonly<Record<string, string>>,
  write: (value: string) => string = (value) => value,
): Variables {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [`--${name}`, write(value)]))
}

function themeVariables(theme: 'light' | 'dark'): Variables {
  const { contrastFactor, steps } = FOREGROUND[theme]
  const foreground = Object.entries(steps).flatMap(([step, [hue, saturation, lightness]]) => [
    [`--fore-h-${step}`, `${hue}`],
    [`--fore-s-${step}`, `${saturation}%`],
    [`--fore-l-${step}`, `${lightness}%`],
  ])
  return {
    'color-scheme': theme,
    ...named(THEME_COLORS[theme], channels),
    ...Object.fromEntries(foreground),
    '--back-contrast-factor': `${contrastFactor}`,
    ...named(ELEVATIONS[theme]),
  }
}

/** The table as style rules: selector to declarations. */
export function variableRules(): Record<string, Variables | Record<string, Variables>> {
  const colors = Object.keys(DARK_TEXT_COLORS) as (keyof typeof DARK_TEXT_COLORS)[]
  return {
    ':root': { ...named(SCALE), ...named(SHARED_COLORS, channels) },
    ':root, .light': themeVariables('light'),
    '.dark': themeVariables('dark'),
    ':root, .light, .dark': {
      '--back-contrast': '0%',
      '--back-color': 'var(--back-100)',
      '--back-color-next': 'var(--back-200)',
    },
    '@scope (.dark) to (.light)': {
      ...Object.fromEntries(
        colors.map((name) => [
          `:is([class*='text-${name}'], [class*='border-${name}'])`,
          { [`--${name}`]: channels(DARK_TEXT_COLORS[name]) },
        ]),
      ),
      ...Object.fromEntries(
        colors.map((name) => [`[class*='bg-${name}']`, { [`--${name}`]: channels(SHARED_COLORS[name]) }]),
      ),
    },
  }
}
