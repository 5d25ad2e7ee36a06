import type { ReactNode } from 'react'
import { saveFile } from '@/core/files/device-files'
import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { formatBytes } from '@/core/values/sizes'
import { pluralize } from '@/core/values/text'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { ResultButton } from './follow-ups/result-buttons'
import { ContinueWith, ResultNavigation } from './follow-ups/tool-buttons'
import { PdfViewer } from './light-viewer/pdf-viewer'
import { FileList } from './result-panel/file-list'
import { FilePreview } from './result-panel/file-preview'
import { FileSize } from './result-panel/file-size'
import { fileTypeLabel, KindIcon } from './result-panel/kind-icon'
import { LayoutLeft, ToolLayout, ToolPanel } from './result-panel/layout'
import { useTool } from './tool-page/tool-context'

export interface ReceiptProps {
  readonly title: string
  /** What was done, in a word */
  readonly badge?: ReactNode
  /** The name of several results together */
  readonly documentTitle: string
  readonly continueWith?: readonly string[]
  /** Before the files go */
  readonly onStartOver?: () => void
}

/** "PNG → PDF" */
export function FromTo({ from, to }: { readonly from?: string | undefined; readonly to?: string | undefined }) {
  if (!to) return from && fileTypeLabel(from)
  return (
    <>
      {from && `${fileTypeLabel(from)} → `}
      <strong>{fileTypeLabel(to)}</strong>
    </>
  )
}

/** What has become of the files, and what can be done with them next */
export function Receipt({ title, badge, documentTitle, continueWith = [], onStartOver }: ReceiptProps) {
  const { outputFiles } = useTool()
  const isLarge = useBreakpoint('lg')
  const [first] = outputFiles
  if (!first) return null
  const count = outputFiles.length
  const total = outputFiles.reduce((sum, { file }) => sum + file.size, 0)
  const panel = (
    <ToolPanel>
      <div className="flex items-center justify-between gap-3 border-b border-fore-500 pb-3">
        <h1 className="font-semibold">{title}</h1>
        {badge && (
          <span className="rounded-full bg-back-300 px-2.5 py-1 text-xs font-medium text-fore-200">{badge}</span>
        )}
      </div>
      <div className="flex flex-col items-center gap-4 py-4 text-center">
        <KindIcon hasCheck size={72} kind={count > 1 ? 'zip' : (first.toExtension ?? 'pdf')} />
        <div className="max-w-full">
          <p className="text-lg font-semibold">
            {count} {pluralize('document', count)} ready
          </p>
          <p className="truncate text-sm text-fore-200">{count > 1 ? documentTitle : first.file.name}</p>
        </div>
        <ResultButton zipName={documentTitle} />
        <p className="text-xs text-fore-200">{count > 1 ? formatBytes(total) : <FileSize file={first} />}</p>
      </div>
      <ContinueWith tools={continueWith} />
      <ResultNavigation onStartOver={onStartOver} />
    </ToolPanel>
  )
  const list = (
    <>
      <h2 className="px-4 py-3 text-sm font-semibold">
        {count} {pluralize('document', count)}
      </h2>
      <FileList
        label="Results"
        files={outputFiles}
        describe={(file) => <FileSize file={file} />}
        action={({ file }) => (
          <IconButton label={`Download ${file.name}`} icon={ICON_DEFINITIONS.download} onClick={() => saveFile(file)} />
        )}
      />
    </>
  )
  if (!isLarge) {
    return (
      <ToolLayout>
        {panel}
        {count > 1 && <LayoutLeft>{list}</LayoutLeft>}
      </ToolLayout>
    )
  }
  return (
    <ToolLayout>
      <LayoutLeft>{count > 1 ? list : <SingleResult />}</LayoutLeft>
      {panel}
    </ToolLayout>
  )
}

function SingleResult() {
  const {
    outputFiles: [first],
  } = useTool()
  if (!first) return null
  if (first.file.type === PDF_MIME_TYPE) return <PdfViewer file={first.file} />
  return (
    <div className="flex flex-1 flex-col items-center justify-center gap-4 overflow-auto p-6">
      <FilePreview file={first} size="lg" />
    </div>
  )
}
