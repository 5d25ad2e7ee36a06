import type { Config } from 'tailwindcss'
import type { PluginAPI } from 'tailwindcss/plugin'
import { SCALE, variableRules } from './token-table'

/** Colours by group, in the order in which the tokens page shows them. */
const COLOR_GROUPS: readonly (readonly [group: string, ...steps: number[]])[] = [
  ['back'],
  ['shade', 50, 55, 100, 200, 300, 400, 500, 600, 700, 800, 900],
  ['grey', 50, 100, 200, 300, 400, 500, 600, 700, 800],
  ['background'],
  ['success', 400, 500, 600, 700],
  ['danger', 300, 700, 500, 400, 600],
  ['ink', 50, 55, 100, 200, 300, 400, 500, 600, 700],
  ['carmine', 50, 100, 200, 300, 400, 500, 600, 700],
  ['yellow', 50, 100, 200, 400, 500, 600, 700],
  ['lime', 50, 100, 200, 300, 400, 500, 600, 700],
  ['cloud', 100],
  ['primary', 500, 400],
  ['secondary', 500],
  ['negative'],
  ['lavender', 50, 100, 200, 300, 400, 500, 600, 700],
  ['aqua', 50, 100, 200, 300, 400, 500, 600, 700],
  ['orange', 50, 100, 200, 300, 400, 500, 600, 700],
  ['tertiary', 500, 800],
  ['color-primary'],
  ['color-secondary'],
]

function colorTokens(): Record<string, string> {
  const names = COLOR_GROUPS.flatMap(([group, ...steps]) =>
    steps.length ? steps.map((s) => `${group}-${s}`) : [group],
  )
  return Object.fromEntries(
    names.map((name) => {
      // Both name the surface that an element stands on, whichever that is.
      const variable = name === 'back' || name === 'background' ? 'back-color' : name
      return [name, `rgb(var(--${variable}) / <alpha-value>)`]
    }),
  )
}

function scale(prefix: string): Record<string, string> {
  const entries = Object.entries(SCALE).filter(([name]) => name.startsWith(prefix))
  return Object.fromEntries(entries.map(([name, value]) => [name.slice(prefix.length), value]))
}

function variants({ addVariant }: PluginAPI): void {
  addVariant('pointer-coarse', '@media (pointer: coarse)')
  addVariant('pointer-fine', '@media (pointer: fine)')
  addVariant('light', '.light &')
  addVariant('projects', '.projects &')
}

function variables({ addBase }: PluginAPI): void {
  addBase(variableRules())
}

const popperLimit = (side: 'width' | 'height') =>
  `calc(var(--radix-popper-available-${side}) - 12px - var(--popper-bottom))`

/** The theme of the utility classes. Container queries are built into the framework; motion.css has the animations. */
export function themeConfiguration(
  content: readonly string[] = ['./index.html', './src/**/*.{ts,tsx}'],
): Config & { theme: { extend: Record<string, Record<string, string>> } } {
  return {
    content: [...content],
    darkMode: 'selector',
    plugins: [variables, variants],
    theme: {
      extend: {
        maxWidth: { dialog: 'calc(100vw - 12px)', popper: popperLimit('width') },
        maxHeight: { dialog: 'calc(100vh - 12px)', popper: popperLimit('height') },
        transitionProperty: { height: 'height' },
        // Whatever is pressed or typed into in a row has this height.
        spacing: { control: 'var(--control)' },
        fontSize: scale('text-'),
        borderRadius: scale('radius-'),
        boxShadow: scale('shadow-'),
        colors: colorTokens(),
      },
    },
  }
}

export default themeConfiguration()
