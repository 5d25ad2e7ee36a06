import { appendFileNameSuffix } from '@/core/files/file-types'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Receipt } from './receipt'
import { useFileRun } from './run-files'
import { RunButtons, StartPage, ToolIntro } from './start-page/start-page'
import { toolInputFile } from './tool-files'
import { useTool } from './tool-page/tool-context'

/** Makes annotations and form fields part of their pages. */
export function FlattenTool() {
  const { outputFiles } = useTool()
  const files = useFileRun({
    failedFile: 'Unable to flatten',
    cancelled: 'Flattening cancelled',
    report: 'Flattening failed',
  })
  if (outputFiles.length > 0) {
    const next = outputFiles.length > 1 ? 'merge-pdfs' : 'split-pdf'
    return (
      <Receipt
        title="Flatten complete"
        badge="Flattened"
        documentTitle="Quillory-Flattened-01"
        continueWith={[next, 'compress-pdf', 'extract-pdfs', 'pdf-viewer-online']}
      />
    )
  }
  const flatten = () =>
    files.run(async ({ file }, { sdk }) => [
      toolInputFile(
        await sdk.createDocumentFromFlattening({ file, title: appendFileNameSuffix(file.name, 'flattened') }),
      ),
    ])
  return (
    <StartPage actionName="flatten" files={files}>
      <ToolIntro
        icon={ICON_DEFINITIONS.flatten}
        title="Flatten document"
        description="All annotations will be permanent and uneditable"
      />
      <RunButtons files={files} label="Flatten" onRun={flatten} />
    </StartPage>
  )
}
