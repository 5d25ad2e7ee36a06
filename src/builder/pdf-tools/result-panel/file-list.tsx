import type { ReactNode } from 'react'
import { VirtualizedList } from '@/ui/kit/list/virtualized-list'
import { LongName } from '@/ui/kit/long-name'
import type { ToolFile } from '../tool-files'
import { FilePreview } from './file-preview'

const ROW_HEIGHT = 80

interface FileListProps {
  readonly label: string
  readonly files: readonly ToolFile[]
  readonly describe: (file: ToolFile) => ReactNode
  /** At the end of each row */
  readonly action: (file: ToolFile) => ReactNode
}

/** Files with their first pages. On narrow screens the page scrolls, and not this list in it. */
export const FileList = ({ label, files, describe, action }: FileListProps) => (
  <div
    className="min-h-0 shrink px-4 max-lg:max-h-[60dvh] lg:flex-1"
    style={{ height: files.length * ROW_HEIGHT + 8, minHeight: Math.min(3, files.length) * ROW_HEIGHT }}
  >
    <VirtualizedList
      items={files}
      estimateSize={() => ROW_HEIGHT}
      getItemKey={(index) => files[index]?.id ?? index}
      scrollerProps={{ role: 'group', 'aria-label': label }}
    >
      {({ item }) => (
        <div className="flex h-[72px] items-center gap-3 rounded-md border border-fore-500 bg-back-100 px-3">
          <span className="flex w-11 shrink-0 justify-center">
            <FilePreview file={item} />
          </span>
          <span className="min-w-0 flex-1">
            <LongName name={item.file.name} className="text-sm font-medium" />
            <span className="block truncate text-xs text-fore-200">{describe(item)}</span>
          </span>
          {action(item)}
        </div>
      )}
    </VirtualizedList>
  </div>
)
