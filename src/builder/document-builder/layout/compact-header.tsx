import type { ReactNode, Ref } from 'react'
import { pluralize } from '@/core/values/text'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Popover } from '@/ui/kit/popover'
import { useBuilder } from '../builder-state'
import { AddFilesButton, ColorAndClear, type ColorMarks } from '../source-panel/document-controls'
import { listHeight, SourceList } from '../source-panel/source-list'

interface CompactHeaderProps extends ColorMarks {
  readonly bar: Ref<HTMLElement>
  readonly headLeft?: ReactNode
  readonly headRight?: ReactNode
}

/** Where there is no room for the panel of files, they hang from a button. */
export function CompactHeader({ bar, headLeft, headRight, ...marks }: CompactHeaderProps) {
  const { ranges } = useBuilder()
  return (
    <header ref={bar} className="flex h-12 shrink-0 items-center gap-1.5 border-b border-fore-500 px-2">
      {headLeft}
      <AddFilesButton isSmall />
      <Popover.Root>
        <Popover.Trigger asChild disabled={ranges.length === 0}>
          <Button size={null} className="group h-control min-w-0 flex-1 justify-center gap-1.5 rounded-md text-sm">
            {/* A word without room wraps out of sight. */}
            <span className="flex h-5 min-w-0 flex-wrap justify-center gap-x-1 overflow-hidden leading-5">
              <b className="font-semibold">{ranges.length}</b> <span>{pluralize('file', ranges.length)}</span>
            </span>
            <QlIcon
              icon={ICON_DEFINITIONS.chevronDown}
              width={8}
              className="text-fore-200 transition-transform group-data-[state=open]:rotate-180"
            />
          </Button>
        </Popover.Trigger>
        <Popover.Content
          className="flex w-80 flex-col overflow-hidden"
          style={{ height: `min(60dvh, ${listHeight(ranges.length)}px)` }}
        >
          <SourceList hasColor={marks.hasColor} />
        </Popover.Content>
      </Popover.Root>
      <ColorAndClear {...marks} />
      {headRight}
    </header>
  )
}
