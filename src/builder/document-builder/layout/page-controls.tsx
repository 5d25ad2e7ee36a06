import type { ReactNode } from 'react'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { CommandButton } from '@/ui/commands/command-button'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { ToolbarDivider } from '@/ui/kit/toolbar-divider'
import { type MessageKey, T, translate } from '@/ui/messages/lookup'
import { BUILDER_COMMANDS, whyNotPages } from '../builder-commands'
import { type Builder, useBuilder } from '../builder-state'
import type { BuilderOutput } from '../use-output'
import { type GridSize, PageSizeSlider } from './page-size-slider'
import { counted, SelectionMenu } from './selection-menu'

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
  const hasRoom = useBreakpoint('sm')
  const hasSlider = useBreakpoint('md')
  const { mode, selection } = builder
  const context = { builder, ids: [...selection.ids] }
  const whyNotExtract = whyNotPages(context)
  return (
    <div
      role="toolbar"
      aria-label="Pages"
      className="flex h-12 shrink-0 items-center gap-1 px-3 max-sm:gap-0 max-sm:px-1.5"
    >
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
      <CommandButton command={BUILDER_COMMANDS.rotateAnticlockwise} context={context} />
      <CommandButton command={BUILDER_COMMANDS.rotateClockwise} context={context} />
      <CommandButton command={BUILDER_COMMANDS.delete} context={context} />
      <CommandButton command={BUILDER_COMMANDS.duplicate} context={context} />
      <div className="flex min-w-0 flex-1 items-center justify-center gap-3">
        {hasSlider && <PageSizeSlider {...{ columnWidth, resize }} className="w-28" />}
        {hasRoom && <SelectionMenu />}
      </div>
      <BuildButton output={output} />
      {headRight}
    </div>
  )
}
