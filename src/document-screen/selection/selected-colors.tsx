import { useMemo, useState } from 'react'
import { unwrapReference } from '@/annotations/records'
import { isSameColor } from '@/core/values/colors'
import { isHexColor } from '@/core/values/text'
import { recolorProperties } from '@/sync/edit-properties'
import { ColorPickerMenu } from '@/ui/kit/color-picker/color-picker-menu'
import { Popover } from '@/ui/kit/popover'
import { editSelection } from './edit-selection'
import { type SelectionData, useSelectionData } from './selection-data'
import { markupsOfPage } from './transform-section'

const known = new WeakMap<SelectionData, readonly string[]>()

/** Each colour once, in the order in which they are met */
export function colorsOfSelection(data: SelectionData): readonly string[] {
  const found = known.get(data)
  if (found) return found
  const colors = new Map<string, string>()
  for (const annotation of markupsOfPage(data)) {
    const inner = unwrapReference(annotation)
    for (const name of recolorProperties(annotation)) {
      const color = inner?.[name]
      if (isHexColor(color) && !colors.has(color.toLowerCase())) colors.set(color.toLowerCase(), color)
    }
  }
  const once = [...colors.values()]
  known.set(data, once)
  return once
}

interface OpenSwatch {
  /** As they were: none moves away under the hand while colours change. */
  readonly colors: readonly string[]
  readonly index: number
  /** What the markups have now, and what they show */
  readonly written: string
  readonly shown: string
}

/** All colours in use. Choosing another one replaces it wherever it is used. */
export function SelectedColors() {
  const { data } = useSelectionData()
  const current = useMemo(() => colorsOfSelection(data), [data])
  const [open, setOpen] = useState<OpenSwatch | null>(null)
  const colors = open ? open.colors.with(open.index, open.shown) : current

  function recolor(to: string, isFinal: boolean) {
    if (!open || !isHexColor(to)) return
    if (isSameColor(open.written, to)) editSelection(data, null, false)
    else editSelection(data, { recolor: { from: open.written, to } }, isFinal)
    setOpen({ ...open, shown: to, written: isFinal ? to : open.written })
  }
  function takeBack() {
    editSelection(data, null, false)
    if (open) setOpen({ ...open, shown: open.written })
  }
  function close() {
    if (open && !isSameColor(open.written, open.shown)) editSelection(data, null, false)
    setOpen(null)
  }
  return (
    <div className="flex flex-wrap gap-1.5">
      {colors.map((color, index) => (
        <Popover.Root
          // biome-ignore lint/suspicious/noArrayIndexKey: while a colour changes, its place names it.
          key={index}
          open={open?.index === index}
          onOpenChange={(isOpen) => (isOpen ? setOpen({ colors, index, written: color, shown: color }) : close())}
        >
          <Popover.Trigger
            aria-label={`Change ${color}`}
            className="size-[21px] cursor-pointer rounded-sm border border-fore-500 forced-color-adjust-none hover:ring-2 hover:ring-fore-400 data-[state=open]:ring-2 data-[state=open]:ring-fore-200 pointer-coarse:size-8"
            style={{ backgroundColor: color }}
          />
          <Popover.Content
            align="start"
            sideOffset={8}
            // The next colour replaces the last one here, so that can't be taken back meanwhile.
            onKeyDown={(event) => event.stopPropagation()}
          >
            <ColorPickerMenu color={color} onChange={recolor} onCancel={takeBack} />
          </Popover.Content>
        </Popover.Root>
      ))}
    </div>
  )
}
