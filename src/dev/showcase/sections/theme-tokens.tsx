/*
 * Renders the theme's own values as samples: radii, colours, font sizes, elevations and user
 * colours. The first three are read from the theme configuration when the section renders, so they
 * follow it without a list to maintain, while the elevations are named by hand. Nested sections
 * without an id divide the page; the outer one alone carries the id.
 */
import { contrastTextColor } from '@/core/values/colors'
import { USER_COLOR_PALETTE } from '@/ui/kit/person-color'
import { themeConfiguration } from '@/ui/style/tailwind-theme'
import { Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'theme-tokens',
  title: 'Theme tokens',
  words: 'colors radius font size elevation',
}

/**
 * Gives pairs of token name and value. A table that the theme does not extend yields no pairs, so
 * its section stays empty instead of failing.
 */
const tokensOf = (table: 'borderRadius' | 'colors' | 'fontSize') =>
  Object.entries(themeConfiguration().theme.extend[table] ?? {})

/**
 * The radius is set as an inline style because it is a value known only at run time, not a class
 * name.
 */
function BoxItem({ name, borderRadius }: { name: string; borderRadius: string }) {
  return (
    <div className="bg-back-next flex w-14 flex-col items-center gap-1 rounded-md p-1.5 text-2xs">
      <div className="bg-back-next size-6" style={{ borderRadius }} />
      {name}
    </div>
  )
}

/**
 * Theme colours may contain a placeholder where Tailwind puts the opacity. A browser cannot read
 * it and would drop the whole declaration, leaving the circle unfilled. Cutting it out together
 * with the slash before it leaves a valid, opaque colour; values without it pass unchanged.
 */
function ColorItem({ name, color }: { name: string; color: string }) {
  return (
    <div className="flex w-14 flex-col items-center gap-1 text-center text-2xs tracking-tight wrap-break-word">
      <div
        className="border-fore-500 size-6 rounded-full border"
        style={{ backgroundColor: color.replace(' / <alpha-value>', '') }}
      />
      {name}
    </div>
  )
}

/**
 * Sample and name share a baseline, so the small name stays level with the text at any size.
 */
function FontItem({ name, size }: { name: string; size: string }) {
  return (
    <div className="flex items-baseline gap-3">
      <span style={{ fontSize: size }}>He simply does not exist.</span>
      <span className="text-fore-200 text-2xs">{name}</span>
    </div>
  )
}

/**
 * Each string is applied as a class and printed as the label, so it must match the class name
 * exactly. They are written in full because Tailwind finds classes by scanning source text and
 * would miss names put together from parts.
 */
const ELEVATIONS = ['elevation-sm', 'elevation-md', 'elevation-lg', 'elevation-xl']

/**
 * For the user colours the text colour is worked out from each background, so the initials stay
 * readable on light and dark circles. The circles are hidden from screen readers, which would
 * otherwise read the same two letters for each one. The colours are keys too and must not repeat.
 */
export default function ThemeTokens({ id }: SectionProps) {
  return (
    <Section title="Theme Tokens" id={id}>
      <Section title="Border radius" contentStyle="flex flex-wrap gap-3">
        {tokensOf('borderRadius').map(([name, borderRadius]) => (
          <BoxItem key={name} name={name} borderRadius={borderRadius} />
        ))}
      </Section>
      <Section title="Colors" contentStyle="flex flex-wrap gap-3">
        {tokensOf('colors').map(([name, color]) => (
          <ColorItem key={name} name={name} color={color} />
        ))}
      </Section>
      <Section title="Font size">
        {tokensOf('fontSize').map(([name, size]) => (
          <FontItem key={name} name={name} size={size} />
        ))}
      </Section>
      <Section title="Elevations" contentStyle="flex flex-wrap">
        {ELEVATIONS.map((name) => (
          <div
            key={name}
            className={`bg-back-next m-4 flex h-12 w-32 items-center justify-center rounded-lg font-mono text-xs ${name}`}
          >
            .{name}
          </div>
        ))}
      </Section>
      <Section title="Unique user colors">
        <p className="mb-3 text-sm">
          These are used for live cursors, user circles, and annotations when unique annotation colors are turned on:
        </p>
        <div className="flex flex-wrap gap-2">
          {USER_COLOR_PALETTE.map((color) => (
            <div
              key={color}
              aria-hidden
              className="flex size-8 items-center justify-center rounded-full text-xs font-semibold"
              style={{ backgroundColor: color, color: contrastTextColor({ color }) }}
            >
              JS
            </div>
          ))}
        </div>
      </Section>
    </Section>
  )
}
