import type { ReactNode } from 'react'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { CommandButton } from '@/ui/commands/command-button'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { DropdownMenu } from '@/ui/kit/menu'
import { Slider } from '@/ui/kit/slider'
import { ToolbarDivider } from '@/ui/kit/toolbar-divider'
import { type MessageKey, T, translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { BUILDER_COMMANDS, whyNotPages } from '../builder-commands'
import { type Builder, useBuilder } from '../builder-state'
import { BUILDER_COLUMN_WIDTHS } from '../modes'
import type { BuilderOutput } from '../use-output'

const MOST_COUNTED = 99
const counted = (count: number) => (count >= MOST_COUNTED ? `${MOST_COUNTED}+` : `${count}`)

const RotateBack = () => <QlIcon icon={ICON_DEFINITIONS.rotate} width={16} className="-scale-x-100" />
const ROTATE_BACK = { ...BUILDER_COMMANDS.rotateAnticlockwise, icon: RotateBack }

function SelectionMenu() {
  const { pageIds, selection } = useBuilder()
  const { ids, setIds, startRange } = selection
  const choices: readonly (readonly [MessageKey, () => void])[] = [
    ['builder.action.select.all', () => setIds.addAll(pageIds)],
    ['builder.action.select.none', setIds.clear],
    ['builder.action.select.invert', () => setIds.toggleAll(pageIds)],
    ['builder.action.select.range', startRange],
  ]
  const hasAny = ids.size > 0
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild disabled={pageIds.length === 0}>
        <Button
          size={null}
          disabled={pageIds.length === 0}
          className="h-control gap-1.5 rounded-md px-2 text-xs text-fore-100 tabular-nums"
        >
          <span
            className={cx(
              'grid size-4 place-items-center rounded-full border',
              hasAny ? 'border-ink-400 bg-ink-400 text-white' : 'border-fore-400',
            )}
          >
            {hasAny && <QlIcon icon={ICON_DEFINITIONS.check} width={8} />}
          </span>
          <T t="builder.action.select.count" count={counted(ids.size)} />
          <DropdownMenu.Icon />
        </Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="center">
        {choices.map(([label, run]) => (
          <DropdownMenu.Item key={label} onSelect={run}>
            <T t={label} />
          </DropdownMenu.Item>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}

function describeOutput({ mode, splits, pageIds, selection, isBusy }: Builder) {
  const label = (key: MessageKey, count?: string) => <T t={key} count={count} />
  const base = isBusy ? 'builder.whyNot.busy' : pageIds.length === 0 ? 'builder.whyNot.noPages' : undefined
  if (mode === 'split') {
    const cuts = splits.size
    return {
      label: cuts === 0 ? label('builder.action.split') : label('builder.action.split.size', counted(cuts + 1)),
      whyNot: base ?? (cuts === 0 ? 'builder.whyNot.noSplits' : undefined),
    } as const
  }
  const isSelectionMissing = mode === 'extract' && selection.ids.size === 0
  return {
    label: label(mode === 'merge' ? 'builder.action.merge' : 'builder.action.build'),
    whyNot: base ?? (isSelectionMissing ? 'builder.whyNot.nothingSelected' : undefined),
  } as const
}

function BuildButton({ output }: { readonly output: BuilderOutput }) {
  const builder = useBuilder()
  const { label, whyNot } = describeOutput(builder)
  return (
    <Button
      cta
      plain
      color="primary"
      shape="pill"
      size="sm"
      disabled={whyNot !== undefined}
      title={whyNot && translate(whyNot)}
      className="text-sm whitespace-nowrap"
      onClick={() => void output.build()}
    >
      {label}
    </Button>
  )
}

export interface GridSize {
  readonly columnWidth: number
  readonly resize: (width: number, isFinal: boolean) => void
}

interface PageControlsProps extends GridSize {
  readonly output: BuilderOutput
  readonly openExtract: () => void
  readonly isCompact: boolean
  readonly headRight?: ReactNode
}

/** What can be done with the selected pages, and with all of them */
export function PageControls({ output, openExtract, columnWidth, resize, isCompact, headRight }: PageControlsProps) {
  const builder = useBuilder()
  const isWide = useBreakpoint('lg')
  const hasSlider = useBreakpoint('md')
  const { mode, selection, pageIds } = builder
  const context = { builder, ids: [...selection.ids] }
  const whyNotExtract = whyNotPages(context)
  const { min, max } = BUILDER_COLUMN_WIDTHS
  return (
    <div role="toolbar" aria-label="Pages" className="flex h-12 shrink-0 items-center gap-1 px-3 max-sm:px-1.5">
      <CommandButton command={BUILDER_COMMANDS.undo} context={context} />
      <CommandButton command={BUILDER_COMMANDS.redo} context={context} />
      <ToolbarDivider />
      {isWide && mode !== 'extract' && !isCompact && (
        <IconButton
          isNamed
          label={translate('builder.action.extract')}
          icon={ICON_DEFINITIONS.export}
          whyNot={whyNotExtract && translate(whyNotExtract)}
          onClick={openExtract}
        />
      )}
      <CommandButton command={ROTATE_BACK} context={context} />
      <CommandButton command={BUILDER_COMMANDS.rotateClockwise} context={context} />
      <CommandButton command={BUILDER_COMMANDS.delete} context={context} />
      <CommandButton command={BUILDER_COMMANDS.duplicate} context={context} />
      <div className="flex min-w-0 flex-1 items-center justify-center gap-3">
        {hasSlider && (
          <Slider
            label="Size of the pages"
            value={columnWidth}
            min={min}
            max={max}
            onChange={resize}
            disabled={pageIds.length === 0}
            className="w-28"
          />
        )}
        <SelectionMenu />
      </div>
      <BuildButton output={output} />
      {headRight}
    </div>
  )
}
