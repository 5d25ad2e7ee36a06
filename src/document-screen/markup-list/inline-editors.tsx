import { type ReactNode, useRef, useState } from 'react'
import type { ShownColor } from '@/annotations/appearance'
import { serialQueue } from '@/core/async/calls'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { ColorPickerMenu } from '@/ui/kit/color-picker/color-picker-menu'
import { Popover } from '@/ui/kit/popover'
import { NoteEditor } from '../selection/note-editor'
import { SubjectPopover } from '../tool-properties/subject-editor'
import { LabeledSlider } from '../tool-properties/thickness-opacity'
import type { MarkupRow } from './markup-rows'
import type { RowActions } from './row-actions'

/** Seen under the pointer, on the chosen row and while its window is open */
export const EDIT_BUTTON =
  'absolute inset-y-0 right-0 hidden items-center px-0.5 text-fore-200 group-hover/row:flex group-data-chosen/row:flex data-[state=open]:flex focus-visible:flex'

const EditButton = ({ name, ...rest }: ButtonProps & { readonly name: string }) => (
  <Button
    size={null}
    tight
    aria-label={`Edit ${name}`}
    title={`Edit ${name}`}
    tabIndex={-1}
    className={EDIT_BUTTON}
    {...rest}
  >
    <QlIcon icon={ICON_DEFINITIONS.edit} width={10} />
  </Button>
)

interface EditableCellProps {
  readonly children: ReactNode
  /** With its window, whose clicks don't choose the row */
  readonly editor: ReactNode
}

/** What it shows makes room for the button. */
export const EditableCell = ({ children, editor }: EditableCellProps) => (
  <span className="relative flex size-full min-w-0 items-center group-hover/row:pr-4 group-data-chosen/row:pr-4">
    {children}
    {/* biome-ignore lint/a11y/noStaticElementInteractions: it only keeps clicks from the row. */}
    {/* biome-ignore lint/a11y/useKeyWithClickEvents: keys don't reach the row. */}
    <span className="contents" onClick={(event) => event.stopPropagation()}>
      {editor}
    </span>
  </span>
)

/** Which text of a row is being changed */
export interface TextRequest {
  readonly row: MarkupRow
  readonly field: 'content' | 'subject' | 'label'
  readonly name: string
  /** Where it was asked for, on the screen */
  readonly anchor: DOMRect
}

interface EditableTextProps extends Omit<TextRequest, 'anchor'> {
  readonly onEdit: (request: TextRequest) => void
}

export function EditableText({ onEdit, ...request }: EditableTextProps) {
  const { row, field, name } = request
  const value = row[field]
  return (
    <EditableCell
      editor={
        <EditButton
          name={name}
          onClick={({ currentTarget }) => onEdit({ ...request, anchor: currentTarget.getBoundingClientRect() })}
        />
      }
    >
      {value ? (
        <span className="truncate" dir="auto" title={value} data-copy-text={value}>
          {value}
        </span>
      ) : (
        <span className="truncate text-fore-300 opacity-0 group-hover/row:opacity-100 group-data-chosen/row:opacity-100">
          {placeholderOf(name)}
        </span>
      )}
    </EditableCell>
  )
}

const placeholderOf = (name: string) => `+ ${name}`

interface TextEditorProps {
  readonly request: TextRequest
  /** As the list has it now; missing when it has gone */
  readonly row: MarkupRow | undefined
  readonly actions: Pick<RowActions, 'setContent' | 'setSubject' | 'setLabel'>
  readonly onClose: () => void
}

/**
 * Changes a text of a markup. It stands beside the list, not in the row: whatever pushes the row out of view leaves the words
 * alone.
 */
export function TextEditor({ request, row = request.row, actions, onClose }: TextEditorProps) {
  const { field, name, anchor } = request
  const isDone = useRef(false)
  const place = { side: 'bottom', align: 'start' } as const
  const anchorStyle = { position: 'fixed', left: anchor.left, top: anchor.top, height: anchor.height } as const
  if (field !== 'content') {
    const write = field === 'subject' ? actions.setSubject : actions.setLabel
    return (
      <SubjectPopover
        {...place}
        anchorStyle={anchorStyle}
        label={name}
        value={row[field]}
        placeholder={placeholderOf(name)}
        open
        onOpenChange={(isOpen) => isOpen || onClose()}
        onUpdate={(words, before) => void write(row, words, before)}
      />
    )
  }
  return (
    <Popover.Root open onOpenChange={(isOpen) => isOpen || onClose()}>
      <Popover.Anchor className="pointer-events-none" style={anchorStyle} />
      <Popover.Content
        {...place}
        aria-label={name}
        className="w-70 p-3"
        onOpenAutoFocus={(event) => event.preventDefault()}
        onEscapeKeyDown={() => {
          isDone.current = true
        }}
      >
        <NoteEditor
          label={name}
          placeholder={placeholderOf(name)}
          note={row.content}
          markup={row.annotation}
          isDone={isDone}
          onSave={(words, before, step) => void actions.setContent(row, words, before, step)}
        />
        <Popover.Arrow />
      </Popover.Content>
    </Popover.Root>
  )
}

/** Which colour of a row is being changed */
export interface ColorRequest {
  readonly row: MarkupRow
  readonly color: ShownColor
  readonly canEditOpacity: boolean
  /** Where it was asked for, on the screen */
  readonly anchor: DOMRect
}

interface EditableColorProps extends Omit<ColorRequest, 'anchor'> {
  readonly onEdit: (request: ColorRequest) => void
  readonly children: ReactNode
}

export const EditableColor = ({ onEdit, children, ...request }: EditableColorProps) => (
  <EditableCell
    editor={
      <EditButton
        name="color"
        onClick={({ currentTarget }) => onEdit({ ...request, anchor: currentTarget.getBoundingClientRect() })}
      />
    }
  >
    {children}
  </EditableCell>
)

interface ColorEditorProps {
  readonly request: ColorRequest
  readonly actions: Pick<RowActions, 'setColor' | 'setOpacity'>
  readonly onClose: () => void
}

/**
 * Replaces a colour of a markup wherever it uses it. It stands beside the list, not in the row: a markup of the file is
 * replaced with its row by the first change, and the next one is for its successor.
 */
export function ColorEditor({ request, actions, onClose }: ColorEditorProps) {
  const { canEditOpacity, anchor } = request
  const [{ color, opacity }, setCurrent] = useState(request.color)
  const row = useRef(request.row)
  const [inTurn] = useState(serialQueue)
  const change = inTurn(async (apply: (row: MarkupRow) => Promise<MarkupRow>) => {
    row.current = await apply(row.current)
  })
  return (
    <Popover.Root open onOpenChange={onClose}>
      <Popover.Anchor virtualRef={{ current: { getBoundingClientRect: () => anchor } }} />
      <Popover.Content align="start" aria-label="Update Color">
        <ColorPickerMenu
          color={color}
          // Nothing is written before the hand lets go.
          onCancel={() => undefined}
          onChange={(next, isFinal) => {
            if (!isFinal || next === 'none') return
            void change((latest) => actions.setColor(latest, color, next))
            setCurrent({ ...request.color, color: next, opacity })
          }}
        />
        {canEditOpacity && (
          <div className="px-3 pb-3">
            <LabeledSlider
              label="Opacity"
              unit="%"
              min={5}
              value={Math.round(opacity * 100)}
              onChange={(percent, isFinal) => {
                if (isFinal) void change((latest) => actions.setOpacity(latest, color, percent / 100))
                setCurrent({ ...request.color, color, opacity: percent / 100 })
              }}
            />
          </div>
        )}
      </Popover.Content>
    </Popover.Root>
  )
}
