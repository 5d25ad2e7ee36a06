import { type ReactNode, useState } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { ColorPickerMenu } from '@/ui/kit/color-picker/color-picker-menu'
import { Popover } from '@/ui/kit/popover'
import { SubjectPopover } from '../tool-properties/subject-editor'
import { LabeledSlider } from '../tool-properties/thickness-opacity'
import type { MarkupColor } from './markup-rows'

/** Seen under the pointer, on the chosen row and while its window is open */
export const EDIT_BUTTON =
  'absolute inset-y-0 right-0 hidden items-center bg-inherit px-1 text-fore-200 group-hover/row:flex group-data-chosen/row:flex data-[state=open]:flex focus-visible:flex'

interface TextEditorProps {
  readonly label: string
  readonly value: string
  readonly placeholder: string
  readonly onSave: (text: string) => void
}

/** A text of a row, to be changed in a small window. The click doesn't choose the row. */
export function EditableText({ label, value, placeholder, onSave }: TextEditorProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps clicks from the row.
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys don't reach the row.
    <span
      className="relative flex size-full min-w-0 items-center bg-inherit"
      onClick={(event) => event.stopPropagation()}
    >
      {value ? (
        <span className="truncate" title={value} data-copy-text={value}>
          {value}
        </span>
      ) : (
        <span className="truncate text-fore-300 opacity-0 group-hover/row:opacity-100 group-data-chosen/row:opacity-100">
          {placeholder}
        </span>
      )}
      <SubjectPopover
        label={label}
        value={value}
        placeholder={placeholder}
        side="bottom"
        align="start"
        onUpdate={onSave}
      >
        <Button
          size={null}
          tight
          aria-label={`Edit ${label}`}
          title={`Edit ${label}`}
          tabIndex={-1}
          className={EDIT_BUTTON}
        >
          <QlIcon icon={ICON_DEFINITIONS.edit} width={10} />
        </Button>
      </SubjectPopover>
    </span>
  )
}

interface ColorEditorProps {
  readonly color: MarkupColor
  readonly canEditOpacity: boolean
  readonly onColor: (from: string, to: string) => void
  readonly onOpacity: (color: string, opacity: number) => void
  readonly children: ReactNode
}

/** Replaces a colour of a markup wherever it uses it. */
export function EditableColor({ color, canEditOpacity, onColor, onOpacity, children }: ColorEditorProps) {
  const [current, setCurrent] = useState<MarkupColor | null>(null)
  const shown = current ?? color
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps clicks from the row.
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys don't reach the row.
    <span className="relative flex size-full items-center bg-inherit" onClick={(event) => event.stopPropagation()}>
      {children}
      <Popover.Root onOpenChange={() => setCurrent(null)}>
        <Popover.Trigger asChild>
          <Button size={null} tight aria-label="Edit color" title="Edit color" tabIndex={-1} className={EDIT_BUTTON}>
            <QlIcon icon={ICON_DEFINITIONS.edit} width={10} />
          </Button>
        </Popover.Trigger>
        <Popover.Content align="start" aria-label="Update Color">
          <ColorPickerMenu
            color={shown.color}
            onCancel={() => setCurrent(null)}
            onChange={(next, isFinal) => {
              if (!isFinal || next === 'none') return
              onColor(shown.color, next)
              setCurrent({ ...shown, color: next })
            }}
          />
          {canEditOpacity && (
            <div className="px-3 pb-3">
              <LabeledSlider
                label="Opacity"
                unit="%"
                min={5}
                value={Math.round(shown.opacity * 100)}
                onChange={(percent, isFinal) => {
                  if (isFinal) onOpacity(shown.color, percent / 100)
                  setCurrent({ ...shown, opacity: percent / 100 })
                }}
              />
            </div>
          )}
        </Popover.Content>
      </Popover.Root>
    </span>
  )
}
