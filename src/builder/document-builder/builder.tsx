import { type ReactNode, useState } from 'react'
import { useSwipesWithin } from '@/core/hooks/leaving'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { PdfDocumentComponent } from '@/documents/opening/document-handle'
import type { DocumentRecord } from '@/documents/store/document-records'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { PromptOnLeave } from '@/ui/kit/input/prompt-on-leave'
import { useMessagesBelow } from '@/ui/toasts/bars'
import { FileDrop } from '../file-drop/file-drop'
import { toAcceptAttribute } from '../pdf-tools/catalogue'
import { LEAVING_WORK } from '../pdf-tools/run-files'
import { openQuickTool, type QuickTool } from '../quick-tools'
import { ADD_FILES, BUILDER_COMMANDS } from './builder-commands'
import { BUILDER_FILES, BuilderContext, useBuilderState, useColumnWidth, useLocalFlag } from './builder-state'
import { CompletedDialog } from './dialogs/completed-dialog'
import { ExtractDialog } from './dialogs/extract-dialog'
import { ProgressDialog } from './dialogs/progress-dialog'
import { useIncomingDocuments } from './incoming'
import { CompactHeader } from './layout/compact-header'
import { PageControls } from './layout/page-controls'
import { useLostSources } from './lost-sources'
import { EmptyState } from './main-area/empty-state'
import { Header } from './main-area/header'
import { DocumentPages } from './page-grid/document-pages'
import { FilePicker } from './source-panel/file-picker'
import { SourcePanel } from './source-panel/source-panel'
import { useOutput } from './use-output'

export interface BuilderProps {
  readonly mode: QuickTool
  /** Gets the files, where the builder stands inside another page; else they become documents here. */
  readonly onBuildExternal?: ((files: File[], usedPages: readonly string[]) => void) | undefined
  readonly onToolChange?: ((mode: QuickTool) => void) | undefined
  /** There is little room, whatever the window has. */
  readonly isCompactMode?: boolean | undefined
  /** Stands before all else, such as a way back. */
  readonly headLeft?: ReactNode
  readonly headRight?: ReactNode
}

const KEYS = [ADD_FILES, ...Object.values(BUILDER_COMMANDS)]

/** The screen on which a document is put together from the pages of others */
export default function Builder(props: BuilderProps & { readonly document: DocumentRecord }) {
  const { document, mode, onBuildExternal, onToolChange = openQuickTool, isCompactMode = false } = props
  const { headLeft, headRight } = props
  const documentId = document.id
  const { builder, inputProps } = useBuilderState({ documentId, mode })
  useIncomingDocuments(builder.addFiles)
  useLostSources(documentId)
  useSwipesWithin()
  const output = useOutput(builder, onBuildExternal)
  const bar = useMessagesBelow<HTMLElement>()
  const [isScrolled, setIsScrolled] = useState(false)
  const [isExtracting, setIsExtracting] = useState(false)
  const [columnWidth, resize] = useColumnWidth()
  const [hasColor, setHasColor] = useLocalFlag('showDocumentBuilderColor', true)
  // Whoever has hidden it finds it again at the next visit.
  const [hasAddControl, setHasAddControl] = useState(true)
  const isWide = useBreakpoint('lg') && !isCompactMode
  const hasAddSwitch = useBreakpoint('md')
  useCommandKeys(KEYS, { builder, ids: [...builder.selection.ids] }, { capture: true, home: inputProps.ref })

  const marks = { hasColor, setHasColor }
  const controls = {
    ...{ output, columnWidth, resize, isCompact: isCompactMode },
    openExtract: () => setIsExtracting(true),
  }
  return (
    <BuilderContext value={builder}>
      <PdfDocumentComponent documentKey={{ documentId }}>
        <FileDrop
          tool={BUILDER_FILES}
          onFiles={(files) => void builder.addFiles(files)}
          className="size-full flex-row bg-back-100 text-fore-100"
        >
          <input type="file" hidden multiple accept={toAcceptAttribute(BUILDER_FILES.accept)} {...inputProps} />
          {isWide && <SourcePanel {...marks} headLeft={headLeft} />}
          <main className="flex min-w-0 flex-1 flex-col">
            {isWide ? (
              <div ref={bar} className="border-b border-fore-500">
                <PageControls {...controls} headRight={headRight} />
              </div>
            ) : (
              <CompactHeader bar={bar} {...marks} headLeft={headLeft} headRight={headRight} />
            )}
            {builder.pageIds.length > 0 ? (
              <>
                <Header
                  {...{ hasAddControl, setHasAddControl, onToolChange, columnWidth, resize }}
                  hasShadow={isScrolled}
                />
                <DocumentPages
                  {...{ columnWidth, hasColor }}
                  hasAddControl={hasAddControl || !hasAddSwitch}
                  onScrolled={setIsScrolled}
                />
              </>
            ) : isWide ? (
              <EmptyState />
            ) : (
              <FilePicker />
            )}
            {!isWide && (
              <div className="border-t border-fore-500">
                <PageControls {...controls} />
              </div>
            )}
          </main>
        </FileDrop>
        {isExtracting && builder.selection.ids.size > 0 && (
          <ExtractDialog onExtract={output.extract} onClose={() => setIsExtracting(false)} />
        )}
      </PdfDocumentComponent>
      {output.running && <ProgressDialog running={output.running} />}
      {/* What becomes documents goes on without this page. */}
      <PromptOnLeave when={output.running !== null && onBuildExternal !== undefined} message={LEAVING_WORK} />
      {output.completed && <CompletedDialog output={output.completed} onClose={output.close} />}
    </BuilderContext>
  )
}
