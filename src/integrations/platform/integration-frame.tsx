import { useEffect, useRef, useState } from 'react'
import { addBreadcrumb } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import { useWindowEvent } from '@/core/hooks/effects'
import { isPlainObject } from '@/core/values/records'
import type { IntegrationPage } from '@/ui/app-dialogs'
import { useThemeClass } from '@/ui/kit/theme-class'
import { integrationOrigin } from './manifests'

interface IntegrationFrameProps {
  readonly page: IntegrationPage
  readonly accessToken: string
  /** Its token has run out. */
  readonly onTokenWanted: () => void
  readonly openPage: (page: IntegrationPage) => void
  readonly closePage: (dialogId: string) => void
  readonly exportPdf: (documentId: string) => Promise<Blob>
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

const LEVELS = ['fatal', 'error', 'warning', 'log', 'info', 'debug'] as const
const levelOf = (level: unknown) => LEVELS.find((known) => known === level) ?? 'info'

/** A page of an outside service. It speaks with the application by messages alone. */
export function IntegrationFrame(props: IntegrationFrameProps) {
  const { page, accessToken, onTokenWanted, openPage, closePage, exportPdf } = props
  const { dialogId, path, payload } = page
  const frame = useRef<HTMLIFrameElement>(null)
  const [isLoaded, setIsLoaded] = useState(false)
  const theme = useThemeClass() === 'dark' ? 'dark' : 'light'
  const origin = new URL(integrationOrigin()).origin

  const send = (message: object, transfer: Transferable[] = []) =>
    frame.current?.contentWindow?.postMessage(message, origin, transfer)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the page hears of each of these
  useEffect(() => {
    if (isLoaded) send({ type: 'init', accessToken, theme, dialogId })
  }, [isLoaded, accessToken, theme, dialogId])

  async function answerExport({ bookId, requestId }: Readonly<Record<string, unknown>>) {
    try {
      const pdfBytes = await (await exportPdf(textOf(bookId))).arrayBuffer()
      send({ type: 'exported-pdf', success: true, pdfBytes, requestId }, [pdfBytes])
    } catch (failure) {
      console.warn('Exporting a document for a service failed', failure)
      const message = failure instanceof Error ? failure.message : 'Export failed'
      send({ type: 'exported-pdf', success: false, message, requestId })
    }
  }

  useWindowEvent('message', ({ source, origin: sender, data }) => {
    if (source !== frame.current?.contentWindow || sender !== origin || !isPlainObject(data)) return
    switch (data.type) {
      case 'log':
        addBreadcrumb({ level: levelOf(data.level), category: 'integration-iframe', message: textOf(data.message) })
        break
      case 'request-init':
        onTokenWanted()
        break
      case 'open-webview-dialog':
        openPage({ path: textOf(data.path), dialogId: textOf(data.dialogId), title: textOf(data.title), payload })
        break
      case 'close-webview-dialog':
        closePage(textOf(data.dialogId))
        break
      case 'request-exported-pdf':
        void answerExport(data)
        break
      default:
        throw new UnexpectedError('IntegrationIframe: Unknown message event.').withData({ data })
    }
  })
  return (
    <iframe
      ref={frame}
      title={page.title || 'Integration Dialog'}
      src={`${integrationOrigin()}${path}`}
      className="size-full border-0"
      onLoad={() => setIsLoaded(true)}
    />
  )
}
