import type { ReactNode } from 'react'
import { isMeasurementType, isTextType } from '@/annotations/kinds'
import { getAnnotationType } from '@/annotations/records'
import type { AnnotationType } from '@/annotations/vocabulary'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Tooltip } from '@/ui/kit/tooltip'
import { Swatches } from './color-swatches'
import type { MarkupColumn } from './columns'
import { type ColorRequest, EditableCell, EditableColor, EditableText, type TextRequest } from './inline-editors'
import { MarkupIcon } from './markup-icon'
import type { MarkupRow } from './markup-rows'
import type { RowActions } from './row-actions'

/** What a cell needs besides its row; the same for all of them */
export interface CellContext {
  readonly actions: RowActions
  /** Locks don't keep from being unlocked. */
  readonly canEdit: (row: MarkupRow, ignoresLock?: boolean) => boolean
  readonly isAdvanced: boolean
  readonly iconSize: number
  readonly renderLayerMenu: (row: MarkupRow) => ReactNode
  readonly editColor: (request: ColorRequest) => void
  readonly editText: (request: TextRequest) => void
}

/** Pictures and stamps bring their own colours; strips and marked words can't be made fainter. */
const COLOR_RULES: Readonly<Partial<Record<AnnotationType, 'none' | 'colorOnly'>>> = {
  stamp: 'none',
  image: 'none',
  note: 'none',
  tape: 'colorOnly',
  textHighlight: 'colorOnly',
}

function Toggle({
  icon,
  label,
  isDisabled,
  onClick,
}: {
  readonly icon: typeof ICON_DEFINITIONS.lock
  readonly label: string
  readonly isDisabled: boolean
  readonly onClick: () => void
}) {
  return (
    <Button
      size={null}
      tight
      aria-label={label}
      title={label}
      tabIndex={-1}
      disabled={isDisabled}
      className="mx-auto size-6 justify-center text-fore-200 pointer-coarse:size-8"
      onClick={(event) => {
        event.stopPropagation()
        onClick()
      }}
    >
      <QlIcon icon={icon} width={12} />
    </Button>
  )
}

const PlainText = ({ text, copyText = text }: { readonly text: string; readonly copyText?: string }) =>
  text ? (
    <span className="truncate" dir="auto" title={text} data-copy-text={copyText}>
      {text}
    </span>
  ) : null

interface TextCellProps extends Pick<TextRequest, 'row' | 'field' | 'name'> {
  readonly canEdit: boolean
  readonly context: CellContext
}

const TextCell = ({ canEdit, context, ...text }: TextCellProps) =>
  canEdit ? <EditableText {...text} onEdit={context.editText} /> : <PlainText text={text.row[text.field]} />

function ColorCell({
  row,
  width,
  context,
}: {
  readonly row: MarkupRow
  readonly width: number
  readonly context: CellContext
}) {
  const { colors } = row
  const [first] = colors
  if (!first) return null
  const rule = COLOR_RULES[getAnnotationType(row.annotation) as AnnotationType]
  const swatches = (
    <span className="min-w-0 overflow-hidden" data-copy-text={colors.map(({ color }) => color).join(', ')}>
      <Swatches colors={colors} width={width} />
    </span>
  )
  if (rule === 'none' || !context.canEdit(row)) return swatches
  return (
    <EditableColor row={row} color={first} canEditOpacity={rule !== 'colorOnly'} onEdit={context.editColor}>
      {swatches}
    </EditableColor>
  )
}

/** Below this width a text can't be read: an icon has it in its tooltip. */
const MIN_TEXT_WIDTH = 50

function ContentCell({
  row,
  width,
  context,
}: {
  readonly row: MarkupRow
  readonly width: number
  readonly context: CellContext
}) {
  const { content } = row
  if (context.isAdvanced && width >= MIN_TEXT_WIDTH) {
    return (
      <TextCell
        name="Content"
        field="content"
        row={row}
        canEdit={isTextType(getAnnotationType(row.annotation)) && context.canEdit(row)}
        context={context}
      />
    )
  }
  if (!content.trim()) return null
  return (
    <Tooltip
      side="right"
      content={
        <span className="block max-h-90 max-w-80 overflow-y-auto whitespace-pre-wrap">
          <b className="block">Annotation Content</b>
          <bdi className="block">{content}</bdi>
        </span>
      }
    >
      <span role="img" aria-label={content} className="mx-auto flex text-fore-200" data-copy-text={content}>
        <QlIcon icon={ICON_DEFINITIONS.note} width={12} />
      </span>
    </Tooltip>
  )
}

interface MarkupCellProps {
  readonly column: MarkupColumn
  readonly row: MarkupRow
  readonly width: number
  readonly context: CellContext
}

export function MarkupCell({ column, row, width, context }: MarkupCellProps) {
  const { actions, canEdit, isAdvanced } = context
  switch (column.id) {
    case 'type':
      return (
        <span
          role="img"
          aria-label={row.toolName}
          className="mx-auto flex"
          title={row.toolName}
          data-copy-text={row.toolName}
        >
          <MarkupIcon annotation={row.annotation} size={context.iconSize} />
        </span>
      )
    case 'color':
      return <ColorCell row={row} width={width} context={context} />
    case 'content':
      return <ContentCell row={row} width={width} context={context} />
    case 'subject':
      return <TextCell name="Subject" field="subject" row={row} canEdit={canEdit(row)} context={context} />
    case 'label':
      return (
        <TextCell
          name="Label"
          field="label"
          row={row}
          canEdit={isMeasurementType(getAnnotationType(row.annotation)) && canEdit(row)}
          context={context}
        />
      )
    case 'layer':
      return isAdvanced && canEdit(row) ? (
        <EditableCell editor={context.renderLayerMenu(row)}>
          <PlainText text={row.layer} />
        </EditableCell>
      ) : (
        <PlainText text={row.layer} />
      )
    case 'lock': {
      const isLocked = Boolean(row.annotation.isLocked)
      return (
        <Toggle
          icon={isLocked ? ICON_DEFINITIONS.lock : ICON_DEFINITIONS.unlock}
          label={isLocked ? 'Unlock' : 'Lock'}
          isDisabled={!canEdit(row, true)}
          onClick={() => void actions.toggleLock([row])}
        />
      )
    }
    case 'hide': {
      const isHidden = Boolean(row.annotation.isHidden)
      if (!canEdit(row, true)) return null
      return (
        <Toggle
          icon={isHidden ? ICON_DEFINITIONS.invisible : ICON_DEFINITIONS.visible}
          label={isHidden ? 'Show' : 'Hide'}
          isDisabled={false}
          onClick={() => void actions.toggleHidden([row])}
        />
      )
    }
    default: {
      const text = column.text?.(row) ?? ''
      return column.measurement ? (
        <span className="ml-auto min-w-0 truncate tabular-nums" title={text} data-copy-text={text}>
          {text}
        </span>
      ) : (
        <PlainText text={text} />
      )
    }
  }
}
