import { COLOR_GRID } from '@/annotations/palettes'
import { ToolIcon } from '@/canvas/interaction/tool-icons'
import { ToolDrawing, type ToolDrawingName } from '@/ui/icons/tool-drawing'
import drawings from '@/ui/icons/tool-drawings.json'
import { ThemeStyleProvider } from '@/ui/style/themes'
import { Heading, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'organisms',
  id: 'toolbar',
  title: 'Toolbar',
  words: 'ToolDrawing ToolIcon tool icons',
}

const SERIES_SIZES = [15, 21, 27, 33]
const SAMPLE_COLORS = [
  ...COLOR_GRID.flat(),
  ...['#1A521D', '#2B416D', '#683131', '#6C2B5A', '#482B6C', '#6B6427', '#73511F'],
]

/** Red, green and blue of a row: "t" grows along it, a number stays. */
const GRADIENTS = [
  ['t', 't', 't'],
  [15, 't', 't'],
  [15, 't', 7],
  [15, 7, 't'],
  [15, 't', 15],
  [7, 't', 15],
  ['t', 't', 15],
  ['t', 7, 15],
  ['t', 15, 15],
  [15, 15, 't'],
  ['t', 15, 7],
  [7, 15, 't'],
  ['t', 15, 't'],
] as const

const LEVELS = Array.from({ length: 16 }, (_, level) => level)

function gradientColor(pattern: (typeof GRADIENTS)[number], level: number): string {
  const pairs = pattern.map((part) => ((part === 't' ? level : part) * 16).toString(16).padStart(2, '0'))
  return `#${pairs.join('')}`
}

function Color({ fill, size = 17 }: { fill: string; size?: number }) {
  return <ToolIcon tool={{ name: 'ink', type: 'ink', fill, fillOpacity: 1 }} size={size} />
}

export default function Toolbar({ id }: SectionProps) {
  return (
    <Section title="Toolbar" id={id}>
      <ThemeStyleProvider mode="dark">
        <div className="text-fore-100 dark rounded-lg bg-back-200 p-4">
          <Heading title="At rest and in hand" />
          <div className="grid grid-cols-[repeat(auto-fill,minmax(112px,1fr))] gap-x-2 gap-y-3">
            {(Object.keys(drawings) as ToolDrawingName[]).map((name) => (
              <span key={name} className="flex min-w-0 items-center gap-2 text-2xs">
                <ToolDrawing name={name} className="shrink-0" />
                <ToolDrawing name={name} className="shrink-0" stroke="#ff5c66" fill="#ffd84d" fillOpacity={0.6} />
                <span className="truncate">{name}</span>
              </span>
            ))}
          </div>
          <Heading title="Colors at four sizes" />
          <div className="flex flex-wrap gap-x-6 gap-y-3">
            {SAMPLE_COLORS.map((fill) => (
              <span key={fill} className="flex items-center gap-2">
                {SERIES_SIZES.map((size) => (
                  <Color key={size} fill={fill} size={size} />
                ))}
              </span>
            ))}
          </div>
          <Heading title="Shades" />
          <div className="grid gap-1.5">
            {GRADIENTS.map((pattern) => (
              <div key={pattern.join()} className="flex max-w-md justify-between">
                {LEVELS.map((level) => (
                  <span key={level} className="shrink-0">
                    <Color fill={gradientColor(pattern, level)} />
                  </span>
                ))}
              </div>
            ))}
          </div>
        </div>
      </ThemeStyleProvider>
    </Section>
  )
}
