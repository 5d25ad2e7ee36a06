import { Suspense, useEffect, useMemo, useState } from 'react'
import { addBreadcrumb } from '@/core/diagnostics/crash-reporting'
import { withKnownType } from '@/core/files/file-types'
import { useStableCallback } from '@/core/hooks/callbacks'
import { getHistory, pushLocation, useSearchParam } from '@/core/navigation/browser-history'
import { matchesPath, pdfToolRoute, pdfToolsRoute, rootRoute, toolRoute } from '@/core/navigation/routes'
import { getState } from '@/core/store/access'
import { getVirtualDocument } from '@/documents/operations/document-edits'
import { changeDocument } from '@/documents/store/documents-slice'
import { FailureView } from '@/ui/failures/failure-view'
import { LogoWatermark } from '@/ui/icons/logo'
import { Button } from '@/ui/kit/button/button'
import { Loading } from '@/ui/kit/loading'
import { messageError } from '@/ui/toasts/toasts-slice'
import { clearBuilder } from '../../document-builder/page-history'
import { QUICK_TOOL_ROUTE_ALIASES, trackQuickTool } from '../../quick-tools'
import { findPdfTool, toAcceptAttribute } from '../catalogue'
import { reasonOf } from '../file-failures'
import { openToolResults } from '../follow-ups/open-results'
import { type ToolFile, toolInputFile } from '../tool-files'
import { findToolScreen } from '../tool-screens'
import { useEmbedderFiles } from './embedding'
import { useInputFiles } from './input-files'
import { type RunningTool, ToolContext, type ToolFrame } from './tool-context'

const log = (tool: string, step: string, files: readonly ToolFile[] = []) =>
  addBreadcrumb({
    level: 'debug',
    category: 'pdf-tool',
    message: `[${tool}] ${step}`,
    data: { files: files.map(({ file: { name, type, size } }) => ({ name, type, size })) },
  })

/** To the other tool's page; what the address says besides belongs to this one. */
function goToTool(name: string): void {
  const isToolPage = matchesPath(getHistory().location, pdfToolsRoute.route())
  pushLocation((isToolPage ? pdfToolRoute : toolRoute)({ name }))
}

/** Whoever had pages there for something else gets them back by undoing it. */
async function emptyBuilder(): Promise<void> {
  const document = getVirtualDocument(getState())
  if (document) await clearBuilder(document.id)
}

function setServed(servedPageIds: readonly string[] | undefined): void {
  const { id } = getVirtualDocument(getState()) ?? {}
  // Behind a dialog, the builder itself may be open, and somebody goes on there.
  if (id && !matchesPath(getHistory().location, toolRoute.route())) changeDocument(id, { servedPageIds })
}

/** Of the tools with a page of their own, whose files are kept, too */
const valuesOfPages = new Map<string, object>()

const isBuilder = (tool: string): boolean => Object.hasOwn(QUICK_TOOL_ROUTE_ALIASES, tool)

function UnknownTool({ isExternal }: { readonly isExternal: boolean }) {
  const goHome = () => (isExternal ? window.open(rootRoute.url(), '_blank', 'noopener') : pushLocation(rootRoute()))
  return (
    <FailureView icon={<LogoWatermark />} title="Feature not implemented">
      <Button color="primary" variant="plain" shape="pill" onClick={goHome}>
        Back to home
      </Button>
    </FailureView>
  )
}

interface PdfToolPageProps extends Pick<ToolFrame, 'headLeft' | 'headRight'> {
  readonly name: string
  readonly isModal?: boolean
  readonly onClose?: () => void
  readonly onToolChange?: (tool: string) => void
}

/** Runs one PDF tool: its files, its results, and the way on to other tools. */
export function PdfToolPage(props: PdfToolPageProps) {
  const { name, isModal = false, onClose, onToolChange = goToTool, headLeft, headRight } = props
  const isExternal = useSearchParam('external') === 'true' && !isModal
  const tool = findPdfTool(name)
  const isBuilderTool = isBuilder(name)
  const [inputFiles, setInputFiles] = useInputFiles({
    accept: tool && !isBuilderTool ? toAcceptAttribute(tool.accept) : undefined,
    isKept: !isModal,
  })
  const [outputFiles, setOutputFiles] = useState<readonly ToolFile[]>([])
  const [usedPages, setUsedPages] = useState<readonly string[]>()
  const [previousTool, setPreviousTool] = useState<string>()
  const [keptValues] = useState(() => (isModal ? new Map<string, object>() : valuesOfPages))

  // Once a visit, whichever tools come after the first one
  const [loaded] = useState({ tool: name, fromExternal: isExternal })
  useEffect(() => trackQuickTool(loaded.tool, 'ToolLoaded', { fromExternal: loaded.fromExternal }), [loaded])
  useEmbedderFiles((files) => {
    const received = files.map(withKnownType).map(toolInputFile)
    log(name, 'Received tool files', received)
    if (name === 'pdf-viewer-online') setOutputFiles(received)
    else setInputFiles(received)
  })

  const actions = {
    addFiles: useStableCallback((files: readonly File[]) => {
      const added = files.map(withKnownType).map(toolInputFile)
      log(name, `Adding files to input: ${files.length} files`, added)
      setInputFiles((current) => [...current, ...added])
    }),
    removeFiles: useStableCallback((files: readonly ToolFile[]) => {
      log(name, `Removing ${files.length} files from input`)
      setInputFiles((current) => current.filter((file) => !files.includes(file)))
      if (inputFiles.every((file) => files.includes(file))) keptValues.clear()
    }),
    setOutputFiles: useStableCallback((files: readonly ToolFile[], used?: readonly string[]) => {
      setOutputFiles(files)
      setUsedPages(used)
      keptValues.clear()
    }),
    goBack: useStableCallback(() => {
      if (isBuilderTool) setServed(undefined)
      setOutputFiles([])
      if (previousTool) onToolChange(previousTool)
    }),
    startOver: useStableCallback(() => {
      log(name, 'Starting over in tool')
      setInputFiles([])
      setOutputFiles([])
      keptValues.clear()
      if (isBuilderTool) void emptyBuilder()
    }),
    continueWith: useStableCallback(async (next: string) => {
      log(name, `Continuing with tool: ${next}`, outputFiles)
      trackQuickTool(next, 'ContinueAction', { fromExternal: isExternal })
      if (next === 'pdf-viewer-online') {
        void openToolResults(outputFiles, { isExternal }).then((isOpen) => isOpen && actions.onOpened())
        return
      }
      // Its results go into an empty builder.
      if (isBuilderTool || isBuilder(next)) await emptyBuilder()
      setPreviousTool(name)
      setInputFiles(outputFiles.map(({ file }) => toolInputFile(file)))
      setOutputFiles([])
      onToolChange(next)
    }),
    changeTool: useStableCallback(onToolChange),
    onTaken: useStableCallback((isTaken = true) => {
      if (isBuilderTool) setServed(isTaken ? usedPages : undefined)
    }),
    onOpened: useStableCallback(() => {
      actions.onTaken()
      onClose?.()
    }),
    onFileError: useStableCallback((file: ToolFile, error: unknown) => {
      const message = `Error loading file: ${file.file.name}`
      addBreadcrumb({ level: 'error', category: 'pdf-tool', message, data: { error } })
      messageError(message + reasonOf(error))
      actions.removeFiles([file])
    }),
  }
  const frame = { name, isModal, isExternal, inputFiles, outputFiles, previousTool, keptValues, headLeft, headRight }
  // The builder has room for them among its own buttons.
  const hasHead = !isBuilderTool || outputFiles.length > 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: the actions never change.
  const running = useMemo<RunningTool>(() => ({ ...frame, ...actions }), Object.values(frame))
  const Screen = findToolScreen(name)
  return (
    <div className="relative flex size-full flex-col bg-back-100 text-fore-100">
      {hasHead && isModal && (
        // On wide screens it lies over the upper corners.
        <div className="z-10 flex shrink-0 items-center justify-between p-2 lg:pointer-events-none lg:absolute lg:inset-x-1 lg:top-1 lg:*:pointer-events-auto">
          <div className="rounded-md bg-back-100">{headLeft}</div>
          <div className="rounded-md bg-back-100">{headRight}</div>
        </div>
      )}
      <ToolContext value={running}>
        {Screen ? (
          <Suspense fallback={<Loading className="m-auto" />}>
            <Screen />
          </Suspense>
        ) : (
          <UnknownTool isExternal={isExternal} />
        )}
      </ToolContext>
    </div>
  )
}

/** The tool of the address */
export const PdfToolRoute = ({
  params: { name = '' },
}: {
  readonly params: { readonly name?: string | undefined }
}) => <PdfToolPage name={name} />
