import { useEffect } from 'react'
import { FileDrop } from '../file-drop/file-drop'
import { findPdfTool } from './catalogue'
import { OpenResultButton } from './follow-ups/result-buttons'
import { ContinueWith, ResultNavigation } from './follow-ups/tool-buttons'
import { PdfViewer } from './light-viewer/pdf-viewer'
import { KindIcon } from './result-panel/kind-icon'
import { LayoutLeft, ToolLayout, ToolPanel } from './result-panel/layout'
import { FilePicker } from './start-page/file-picker'
import { toolInputFile } from './tool-files'
import { useTool } from './tool-page/tool-context'

const CONTINUE = ['compress-pdfs', 'flatten-pdfs', 'convert-to-pdf', 'extract-pdfs']

/** Shows a PDF at once, which can then be opened, shared or worked on. */
export function ViewTool() {
  const { name, inputFiles, outputFiles, setOutputFiles, startOver, onFileError } = useTool()
  const tool = findPdfTool(name)
  const [first] = outputFiles
  // Files of another tool are nothing to look at.
  useEffect(() => {
    if (inputFiles.length > 0 && !first) startOver()
  }, [inputFiles, first, startOver])
  if (!tool) return null
  const show = (files: readonly File[]) => setOutputFiles(files.map(toolInputFile))
  if (!first) {
    return (
      <FileDrop tool={{ ...tool, multiple: true }} onFiles={show}>
        <div className="flex min-h-0 flex-1 bg-back-200 p-6">
          <FilePicker tool={tool} onFiles={show} actionName="view" />
        </div>
      </FileDrop>
    )
  }
  return (
    <ToolLayout>
      <LayoutLeft>
        <PdfViewer
          file={first.file}
          onError={(failure) => {
            onFileError(first, failure)
            setOutputFiles([])
          }}
        />
      </LayoutLeft>
      <ToolPanel>
        <div className="flex flex-col items-center gap-4 py-4 text-center">
          <KindIcon kind="pdf" size={72} />
          <div className="max-w-full">
            <h1 className="text-lg font-semibold">Document preview</h1>
            <p className="truncate text-sm text-fore-200">{first.file.name}</p>
          </div>
          <OpenResultButton />
        </div>
        <ContinueWith tools={CONTINUE} />
        <ResultNavigation hasBack={false} />
      </ToolPanel>
    </ToolLayout>
  )
}
