import { Suspense, useEffect } from 'react'
import { lazyPart } from '@/core/async/load-part'
import { getState, useStoreSelector } from '@/core/store/access'
import { createVirtualDocumentAction, getVirtualDocument } from '@/documents/operations/document-edits'
import { LoadingLogo } from '@/ui/kit/loading'
import { changeBuilderView } from '../kept-view'
import { trackQuickTool } from '../quick-tools'
import type { BuilderProps } from './builder'
import { clearBuilder } from './page-history'

const Builder = lazyPart(async () => (await import('./builder')).default)

const Loader = () => (
  <div className="grid size-full place-items-center bg-back-100">
    <LoadingLogo width={72} />
  </div>
)

interface DocumentBuilderPageProps extends BuilderProps {
  /** It stands inside a tool's page or dialog, which counts its own uses. */
  readonly isStandalone?: boolean | undefined
}

/** The builder with the document that is being put together; it outlives the page, with all that was done so far. */
export function DocumentBuilderPage({ isStandalone = false, ...props }: DocumentBuilderPageProps) {
  const document = useStoreSelector(getVirtualDocument)
  const isMissing = document === undefined
  useEffect(() => {
    const { id = '', servedPageIds } = getVirtualDocument(getState()) ?? {}
    if (servedPageIds?.length) void clearBuilder(id, servedPageIds)
  }, [])
  const { mode } = props
  useEffect(() => {
    if (isMissing) createVirtualDocumentAction()
  }, [isMissing])
  useEffect(() => {
    if (isStandalone) return
    trackQuickTool(mode, 'ToolLoaded')
    changeBuilderView({ mode })
  }, [mode, isStandalone])
  if (!document) return <Loader />
  return (
    <Suspense fallback={<Loader />}>
      <Builder key={document.id} {...props} document={document} />
    </Suspense>
  )
}
