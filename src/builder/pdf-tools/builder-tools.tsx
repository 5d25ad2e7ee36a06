import { useEffect, useState } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useStoreSelector } from '@/core/store/access'
import { getVirtualDocument } from '@/documents/operations/document-edits'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { tellFileFailure } from '../document-builder/file-failures'
import { addToVirtualDocument } from '../document-builder/page-history'
import { DocumentBuilderPage } from '../document-builder/route-host'
import { QUICK_TOOL_ROUTE_ALIASES, type QuickTool } from '../quick-tools'
import { Receipt, type ReceiptProps } from './receipt'
import { type ToolFile, toolInputFile } from './tool-files'
import { tellEmbedder } from './tool-page/embedding'
import { useTool } from './tool-page/tool-context'

const COMBINED: Pick<ReceiptProps, 'documentTitle' | 'continueWith'> = {
  documentTitle: 'Quillory-Combined-01',
  continueWith: ['split-pdf', 'compress-pdfs', 'flatten-pdf', 'pdf-viewer-online'],
}
const BUILT: ReceiptProps = {
  ...{ ...COMBINED, title: 'Build completed' },
  continueWith: ['split-pdf', 'compress-pdfs', 'flatten-pdf', 'convert-to-pdf'],
}

const RECEIPTS: Readonly<Record<QuickTool, ReceiptProps>> = {
  merge: { ...COMBINED, title: 'Merge completed', badge: 'Merged' },
  extract: { ...COMBINED, title: 'Extract completed', badge: 'Extracted' },
  split: {
    ...{ title: 'Split complete', badge: 'Split', documentTitle: 'Quillory-Split-01' },
    continueWith: ['merge-pdfs', 'compress-pdfs', 'flatten-pdf', 'pdf-viewer-online'],
  },
  rotate: BUILT,
  delete: BUILT,
}

/** The tool's files whose pages are in the builder: it outlives this screen, which comes and goes. */
const added = new WeakSet<ToolFile>()

/** Puts the tool's files into the builder, each once. */
function useInputsInBuilder(documentId: string | undefined): void {
  const { inputFiles } = useTool()
  useEffect(() => {
    if (!documentId) return
    const missing = inputFiles.filter((file) => !added.has(file))
    for (const file of missing) added.add(file)
    if (missing.length === 0) return
    const files = missing.map(({ file }) => file)
    void addToVirtualDocument(documentId, files, { onFileFailure: tellFileFailure })
  }, [documentId, inputFiles])
}

/** The site around a frame shows more of it as soon as there is something to see. */
function useFirstPagesTold(documentId: string | undefined): void {
  const hasPages = useStoreSelector((state) => getDocumentPageIds(documentId ?? '')(state).length > 0)
  const [tell] = useState(() => {
    let isTold = false
    return () => {
      if (!isTold) tellEmbedder({ action: 'quilloryPdf/showToolsApp' })
      isTold = true
    }
  })
  useEffect(() => {
    if (hasPages) tell()
  }, [hasPages, tell])
}

/** Merging, splitting and all else that is done with pages, in the document builder */
export function BuilderTool() {
  const { name, isModal, isExternal, outputFiles, setOutputFiles, changeTool, headLeft, headRight } = useTool()
  const mode = QUICK_TOOL_ROUTE_ALIASES[name] ?? 'merge'
  const documentId = useStoreSelector(getVirtualDocument)?.id
  useInputsInBuilder(documentId)
  useFirstPagesTold(documentId)
  const receive = useStableCallback((files: File[], usedPages: readonly string[]) =>
    setOutputFiles(files.map(toolInputFile), usedPages),
  )
  if (outputFiles.length > 0) return <Receipt {...RECEIPTS[mode]} />
  const isStandalone = isModal || isExternal
  return (
    <DocumentBuilderPage
      mode={mode}
      isStandalone={isStandalone}
      isCompactMode={isModal}
      onBuildExternal={isStandalone ? receive : undefined}
      onToolChange={changeTool}
      headLeft={headLeft}
      headRight={headRight}
    />
  )
}
