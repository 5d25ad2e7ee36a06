import type { ReactNode } from 'react'
import { useBuilder } from '../builder-state'
import { AddFilesButton, ColorAndClear, type ColorMarks } from './document-controls'
import { FilePicker } from './file-picker'
import { SourceList } from './source-list'

interface SourcePanelProps extends ColorMarks {
  readonly headLeft?: ReactNode
}

/** The files that the document is made of, or the way to the first ones */
export function SourcePanel({ headLeft, ...marks }: SourcePanelProps) {
  const hasPages = useBuilder().pageIds.length > 0
  return (
    <aside aria-label="Files" className="flex w-80 shrink-0 flex-col border-r border-fore-500">
      {(headLeft || hasPages) && (
        <div className="flex min-h-12 shrink-0 flex-wrap items-center gap-1.5 border-b border-fore-500 px-3 py-1.5">
          {headLeft}
          {hasPages && <AddFilesButton />}
          {hasPages && (
            <div className="ml-auto">
              <ColorAndClear {...marks} />
            </div>
          )}
        </div>
      )}
      {hasPages ? <SourceList hasColor={marks.hasColor} /> : <FilePicker />}
    </aside>
  )
}
