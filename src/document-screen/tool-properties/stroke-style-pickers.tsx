/*
 * Offers the dash pattern of a line and the border of a shape as rows of small drawn samples. Both
 * pickers read their property and the outline's colour from the property source, and render
 * nothing where the property isn't there. The position of a sample in its table is the number that
 * is stored, turned into text for the radio group and back again on change. Colour travels from
 * `tint` to the CSS colour of the item, and the samples draw with `currentColor`.
 */
import type { ComponentProps } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import type { BorderStyle, StrokeStyle } from '@/annotations/vocabulary'
import { Field } from '@/ui/kit/property-panel'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { useSeenColor } from '@/ui/kit/seen-color'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { isMixed, type Mixed, useProperty, usePropertySource } from './property-source'

/**
 * May be a real colour, the mark for markups that differ, or nothing, so `Item` has to sort out
 * which of these can be drawn.
 */
type Color = AnnotationRecord['stroke'] | Mixed | undefined

function Root({ className, ...rest }: ComponentProps<typeof RadioGroup.Root>) {
  return <RadioGroup.Root className={cx('gap-1.5 bg-transparent p-0', className)} {...rest} />
}

interface ItemProps extends Omit<ComponentProps<typeof RadioGroup.Item>, 'color'> {
  /** Of the line that the sample stands for */
  readonly tint?: Color
}

function Item({ tint, className, ...rest }: ItemProps) {
  // Mixed colours, "none" and a missing tint all become undefined, since none of them is a colour
  // to draw a sample in. The hook is still called, as hooks must run on every render.
  const color = useSeenColor(tint && !isMixed(tint) && tint !== 'none' ? tint : undefined)
  return (
    <RadioGroup.Item
      size={null}
      className={cx(
        'size-7 flex-none items-center overflow-hidden rounded-md border border-dashed border-fore-500 p-0 pointer-coarse:size-9',
        'data-[state=checked]:border-solid data-[state=checked]:border-ink-500 data-[state=checked]:bg-back-next-next',
        className,
      )}
      activeClassName="hidden"
      style={{ color }}
      {...rest}
    />
  )
}

/** A choice among samples that are drawn in the markup's colour */
export const PropertyGroup = { Root, Item }

// ---- dashes ----

interface DashStyle {
  readonly name: string
  /**
   * Lengths of line and gap in turn: "8 4" draws 8 units and skips 4. Left out for a solid line.
   */
  readonly dashes?: string
}

/**
 * The order is part of the data: the index is saved as the stroke style, so "Dotted" is 1 and
 * "Long dashes" is 3. Moving or inserting an entry would change how existing markups are shown; a
 * new one belongs at the end.
 */
const DASH_STYLES: readonly DashStyle[] = [
  { name: 'Solid' },
  { name: 'Dotted', dashes: '2 5' },
  { name: 'Short dashes', dashes: '8 4' },
  { name: 'Long dashes', dashes: '13 6' },
  { name: 'Dashes and dots', dashes: '11 4 2 4' },
]

/**
 * With `dashes` undefined React leaves the attribute out, and SVG then draws an unbroken line.
 */
function LineSample({ dashes }: { readonly dashes?: string | undefined }) {
  return (
    <svg aria-hidden width={24} height={32} className="shrink-0 -rotate-45 scale-80">
      <path d="M0 16H24" stroke="currentColor" strokeWidth={3} strokeDasharray={dashes} />
    </svg>
  )
}

/**
 * Mixed and missing values become an empty string. The items have the values "0", "1" and so on,
 * so none of them is checked then.
 */
const textOf = (value: unknown) => (typeof value === 'number' ? String(value) : '')

/** The dashes of a line, or of the border around a text */
export function StrokeStylePicker({ label = translate('canvas.toolProp.dashPattern') }) {
  const color = useProperty('outline', 'stroke')
  // The property with its `change`, not a pattern. Inside the `map` below, the same name stands
  // for the pattern of one sample.
  const dashes = useProperty('outline', 'strokeStyle')
  // Comes after both hooks, which have to run in the same order whether or not there is something
  // to show.
  if (!dashes) return null
  return (
    <Field label={label}>
      <PropertyGroup.Root
        aria-label={label}
        value={textOf(dashes.value)}
        onValueChange={(style) => dashes.change(Number(style) as StrokeStyle)}
      >
        {DASH_STYLES.map(({ name, dashes }, style) => (
          <PropertyGroup.Item key={name} value={String(style)} tint={color?.value} aria-label={name} title={name}>
            <LineSample dashes={dashes} />
          </PropertyGroup.Item>
        ))}
      </PropertyGroup.Root>
    </Field>
  )
}

// ---- borders ----

const CLOUD_EDGE = `M1 22${' a10.1 10.1 0 0 1 20.2 0'.repeat(5)}`
/**
 * As with the dashes, the index is the stored border style: 0 is plain and 1 is cloudy. The cloud
 * starts at x = 1 and has five arcs of 20.2, so it ends at 102, just inside the 103 wide view box.
 */
const BORDERS: readonly { readonly name: string; readonly path: string }[] = [
  { name: 'Plain border', path: 'M0 16H103' },
  { name: 'Cloudy border', path: CLOUD_EDGE },
]

/** Whether a shape has a plain border or a cloudy one */
export function BorderStylePicker() {
  // Chooses between two wordings of the label, for a tool and for anything else. Reading and
  // changing the border is the same for both.
  const { of } = usePropertySource()
  const color = useProperty('outline', 'stroke')
  const border = useProperty('outline', 'borderStyle')
  if (!border) return null
  const label = translate(of === 'tool' ? 'canvas.toolProp.borderStyle' : 'canvas.toolProp.border')
  return (
    <Field label={label}>
      <PropertyGroup.Root
        aria-label={label}
        value={textOf(border.value)}
        onValueChange={(style) => border.change(Number(style) as BorderStyle)}
      >
        {BORDERS.map(({ name, path }, style) => (
          <PropertyGroup.Item
            key={name}
            value={String(style)}
            tint={color?.value}
            aria-label={name}
            title={name}
            className="w-14 px-1 pointer-coarse:w-14"
          >
            <svg aria-hidden viewBox="0 0 103 32" className="w-full">
              <path d={path} fill="none" stroke="currentColor" strokeWidth={3} />
            </svg>
          </PropertyGroup.Item>
        ))}
      </PropertyGroup.Root>
    </Field>
  )
}
