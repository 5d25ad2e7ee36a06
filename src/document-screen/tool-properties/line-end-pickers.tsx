/*
 * Chooses the shapes at the ends of a line, in one picker for ordinary lines and one for measured
 * lengths. Both read and write the start and end styles through useLineEnds and draw their buttons
 * with LineEndPicker, which shows either a fixed set or a short row with a list behind it. Ends
 * that differ among the edited items appear as undefined, so no button is marked. LineEndsPicker
 * edits one end at a time, while LengthEndsPicker can write both at once.
 */
import { useState } from 'react'
import { lineWithEnds } from '@/annotations/geometry/line-ends'
import { hasLineEnd, type LineEndSetting, type LineEndStyle } from '@/annotations/vocabulary'
import { pathCommands, pathToString } from '@/core/geometry/path-commands'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { Popover } from '@/ui/kit/popover'
import { Field } from '@/ui/kit/property-panel'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { isMixed, type Mixed, useProperty, usePropertySource } from './property-source'
import { PropertyGroup } from './stroke-style-pickers'

/** In the order in which they are offered */
const LINE_ENDS: Readonly<Record<LineEndStyle, string>> = {
  none: 'None',
  slash: 'Slash',
  square: 'Square',
  openArrow: 'Open arrow',
  reversedOpenArrow: 'Reversed open arrow',
  circle: 'Circle',
  closedArrow: 'Closed arrow',
  reversedClosedArrow: 'Reversed closed arrow',
  diamond: 'Diamond',
  butt: 'Butt',
}
/**
 * Object.keys keeps the order in which LINE_ENDS is written, so its first five entries are also
 * the ones at hand in the short row.
 */
const LINE_END_CHOICES = Object.keys(LINE_ENDS) as readonly LineEndStyle[]
/**
 * Must contain 'butt', which LengthEndsPicker shows for a line without an end. Otherwise no button
 * would be marked for it.
 */
const LENGTH_LINE_ENDS: readonly LineEndStyle[] = ['butt', 'slash', 'openArrow']
const QUICK_CHOICES = 5

const { M, L } = pathCommands

/** One end of a line, drawn at its left */
function LineEnd({ style, isMirrored }: { readonly style: LineEndStyle; readonly isMirrored?: boolean }) {
  // The two reversed styles begin the line at 12 instead of 6, which leaves them twice the room at
  // the left of the view box.
  const start = style === 'reversedOpenArrow' || style === 'reversedClosedArrow' ? 12 : 6
  // The style is put at the start whichever end is meant. For the other end the finished picture
  // is flipped by its class, so there is no second geometry to keep.
  const { line, ends } = lineWithEnds([M(start, 16), L(26, 16)], 2, { startStyle: style, endStyle: 'none' })
  return (
    <svg
      aria-hidden
      viewBox="0 0 32 30"
      width={22}
      height={22}
      className={isMirrored ? '-scale-x-100 overflow-visible' : 'overflow-visible'}
    >
      <path d={pathToString([...line, ...ends])} fill="none" stroke="currentColor" strokeWidth={2} />
    </svg>
  )
}

/**
 * These are also the names of the stored properties: useLineEnds uses them as the keys of its
 * edits.
 */
type End = 'startStyle' | 'endStyle'
/**
 * Undefined stands for ends that differ and so can't be shown as one style.
 */
type Shown = LineEndStyle | undefined

interface EndPickerProps {
  readonly label: string
  readonly value: Shown
  readonly onChange: (style: LineEndStyle) => void
  /** Instead of all */
  readonly choices?: readonly LineEndStyle[] | undefined
  /** The end of a line points the way in which it will be drawn. */
  readonly isMirrored?: boolean
}

function Choices({ label, value, onChange, choices = LINE_END_CHOICES, isMirrored = false }: EndPickerProps) {
  // Tints the buttons with the line's own colour. The property may be absent, and then there is no
  // tint.
  const color = useProperty('outline', 'stroke')
  return (
    <PropertyGroup.Root
      aria-label={label}
      value={value ?? ''}
      onValueChange={(style) => onChange(style as LineEndStyle)}
      className="flex-wrap"
    >
      {choices.map((style) => (
        <PropertyGroup.Item
          key={style}
          value={style}
          tint={color?.value}
          aria-label={LINE_ENDS[style]}
          title={LINE_ENDS[style]}
        >
          <LineEnd style={style} isMirrored={isMirrored} />
        </PropertyGroup.Item>
      ))}
    </PropertyGroup.Root>
  )
}

/** Five at hand, the one in use among them, and all in a list */
function LineEndPicker({ choices, ...props }: EndPickerProps) {
  // Stays above the early return, since hooks must run on every render, with or without choices.
  const [isOpen, setIsOpen] = useState(false)
  // A given set is shown whole, without the short row and the list.
  if (choices) return <Choices {...props} choices={choices} />
  const { value } = props
  const first = LINE_END_CHOICES.slice(0, QUICK_CHOICES)
  // A style from further down takes the last place, so the row stays at five: with 'circle' it is
  // none, slash, square, openArrow, circle. A style already among the first five, or none to show,
  // leaves the row unchanged.
  const quick = value && !first.includes(value) ? [...first.slice(0, -1), value] : first
  return (
    <div className="flex items-center gap-1.5">
      <Choices {...props} choices={quick} />
      <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
        <Popover.Trigger asChild>
          <Button size={null} aria-label="All endings" className="size-6 justify-center rounded-full text-fore-200">
            <QlIcon icon={ICON_DEFINITIONS.chevronDown} width={10} />
          </Button>
        </Popover.Trigger>
        <Popover.Content align="end" className="w-49 p-2 pointer-coarse:w-59">
          <Choices
            label={props.label}
            value={undefined}
            onChange={(style) => {
              props.onChange(style)
              // The popover's state is held here and a choice doesn't pass through onOpenChange,
              // so the list has to be closed by hand.
              setIsOpen(false)
            }}
          />
        </Popover.Content>
      </Popover.Root>
    </div>
  )
}

// ---- both ends ----

const ENDINGS = 'Endings'
const START = 'Start'
const END = 'End'

/**
 * Tells apart two cases that both lack a style: differing ends give undefined, whereas a line
 * without an end gives the fallback, such as 'butt' for measured lengths.
 */
const shown = (style: LineEndSetting | Mixed, fallback: LineEndStyle): Shown => {
  if (isMixed(style)) return undefined
  return hasLineEnd(style) ? style : fallback
}

/**
 * The fallback affects what is shown and is not written. A style is stored when the user picks
 * one.
 */
function useLineEnds(fallback: LineEndStyle) {
  const { change } = usePropertySource()
  const [start, end] = [useProperty('outline', 'startStyle'), useProperty('outline', 'endStyle')]
  // Takes the ends first and the style later, so that a picker can be handed a ready handler.
  // set('startStyle', 'endStyle')('slash') writes { startStyle: 'slash', endStyle: 'slash' } as
  // one change, and set('endStyle') leaves the start alone.
  const set =
    (...ends: readonly End[]) =>
    (style: LineEndStyle) =>
      change('outline', Object.fromEntries(ends.map((which) => [which, style])), true)
  return { start: shown(start?.value, fallback), end: shown(end?.value, fallback), set }
}

/** One end at a time */
export function LineEndsPicker() {
  const { start, end, set } = useLineEnds('none')
  // Which end is being edited is a matter of this picker and isn't stored. It begins with the
  // start whenever the picker is mounted.
  const [position, setPosition] = useState<End>('startStyle')
  const isStart = position === 'startStyle'
  return (
    <Field
      label={ENDINGS}
      actions={
        <RadioGroup.Root
          pill
          size="2xs"
          variant="outline"
          aria-label="Which end"
          value={position}
          onValueChange={(next) => setPosition(next as End)}
        >
          <RadioGroup.Item value="startStyle">{START}</RadioGroup.Item>
          <RadioGroup.Item value="endStyle">{END}</RadioGroup.Item>
        </RadioGroup.Root>
      }
    >
      <LineEndPicker
        label={isStart ? START : END}
        value={isStart ? start : end}
        onChange={set(position)}
        isMirrored={!isStart}
      />
    </Field>
  )
}

/** Of measured lengths: both ends alike, unless the user wants them apart */
export function LengthEndsPicker() {
  const { start, end, set } = useLineEnds('butt')
  // Compares what is shown, not what is stored: a missing end and 'butt' count as alike, 'slash'
  // and 'butt' don't. The comparison sets the switch when the picker is mounted, and from then on
  // the user does. Turning it off writes nothing by itself: the joined picker shows the start
  // style, and the next choice there goes to both ends.
  const [isSeparate, setIsSeparate] = useState(start !== end)
  return (
    <Field
      label={ENDINGS}
      actions={
        <label className="flex items-center gap-2 text-xs text-fore-200">
          Separate line endings
          <Switch size="sm" checked={isSeparate} onCheckedChange={setIsSeparate} />
        </label>
      }
    >
      {isSeparate ? (
        <div className="grid grid-cols-2 gap-2">
          <Field label={START}>
            <LineEndPicker label={START} value={start} onChange={set('startStyle')} choices={LENGTH_LINE_ENDS} />
          </Field>
          <Field label={END}>
            <LineEndPicker label={END} value={end} onChange={set('endStyle')} choices={LENGTH_LINE_ENDS} isMirrored />
          </Field>
        </div>
      ) : (
        <LineEndPicker
          label={ENDINGS}
          value={start}
          onChange={set('startStyle', 'endStyle')}
          choices={LENGTH_LINE_ENDS}
        />
      )}
    </Field>
  )
}
