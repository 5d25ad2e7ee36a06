import { type ComponentProps, useEffect, useRef, useState } from 'react'
import { DocumentViewer } from '@/canvas/viewer/document-viewer'
import { VIEWER_LAYOUTS } from '@/canvas/viewer/layouts'
import { PAGE_FITS } from '@/canvas/viewer/view-settings-parameter'
import type { DocumentViewerInstance } from '@/canvas/viewport/viewer-interface'
import { useDocumentEvent } from '@/core/hooks/effects'
import { replaceLocation, useSearchParam } from '@/core/navigation/browser-history'
import { useStoreSelector } from '@/core/store/access'
import { getDocumentById } from '@/documents/store/documents-slice'
import { addActiveTab, getViewSetting, updateActiveTab } from '@/documents/store/tabs'
import { createLocalDocument } from '@/sync/local-documents'
import { Button } from '@/ui/kit/button/button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { ThemeStyleProvider } from '@/ui/style/themes'
import { sampleBook, sampleOddPages, samplePlan } from './sample-documents'

const SAMPLES = {
  'Odd pages': sampleOddPages,
  Plan: () => samplePlan(200_000),
  '500 pages': () => sampleBook(500),
  '25,000 pages': () => sampleBook(25_000),
}

const showDocument = (documentId: string) =>
  replaceLocation((location) => ({ ...location, search: `?document=${documentId}`, hash: '' }))

async function open(file: File): Promise<void> {
  const { id } = await createLocalDocument({ file }, { withoutNavigation: true, withoutAutoUpload: true })
  showDocument(id)
}

const tell = (failure: unknown) => window.alert(`This file can't be opened: ${failure}`)

interface ChoiceProps {
  readonly label: string
  readonly value: string
  readonly options: readonly string[]
  readonly onChange: (value: string) => void
}

function Choice({ label, value, options, onChange }: ChoiceProps) {
  return (
    <RadioGroup.Root size="xs" aria-label={label} value={value} onValueChange={onChange}>
      {options.map((option) => (
        <RadioGroup.Item key={option} value={option}>
          {option}
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  )
}

function Toggle({ label, ...rest }: { readonly label: string } & ComponentProps<typeof Switch>) {
  return (
    <label className="flex items-center gap-2">
      <Switch size="sm" {...rest} />
      {label}
    </label>
  )
}

type Viewer = { readonly current: DocumentViewerInstance | null }

/** How the pages lie. The page before the reader stays there. */
function Settings({ viewer }: { readonly viewer: Viewer }) {
  const layout = useStoreSelector(getViewSetting('pageLayout'))
  const fit = useStoreSelector(getViewSetting('pageFit'))
  const isContinuous = useStoreSelector(getViewSetting('continuousMode'))
  const isHorizontal = useStoreSelector(getViewSetting('horizontalLayout'))
  function change(settings: Parameters<typeof updateActiveTab>[0]) {
    const page = viewer.current?.getCurrentPage() ?? 0
    viewer.current?.updateContinuousPage()
    updateActiveTab(settings)
    setTimeout(() => viewer.current?.go(page))
  }
  return (
    <>
      <Choice
        label="Layout"
        value={layout}
        options={Object.keys(VIEWER_LAYOUTS)}
        onChange={(pageLayout) => change({ pageLayout })}
      />
      <Choice label="Fit" value={fit} options={PAGE_FITS} onChange={(pageFit) => change({ pageFit })} />
      <Toggle label="Continuous" checked={isContinuous} onValueChange={(value) => change({ continuousMode: value })} />
      <Toggle
        label="Horizontal"
        checked={isHorizontal}
        onValueChange={(value) => change({ horizontalLayout: value })}
      />
    </>
  )
}

/** Opens any PDF in the viewer that the application uses, without the rest of the screen. */
export function ViewerPage() {
  const documentId = useSearchParam('document')
  const isKnown = useStoreSelector((state) => Boolean(documentId && getDocumentById(documentId)(state)))
  const [isDark, setIsDark] = useState(false)
  const input = useRef<HTMLInputElement>(null)
  const viewer = useRef<DocumentViewerInstance>(null)
  useEffect(() => {
    if (documentId) addActiveTab({ id: documentId, documentId })
  }, [documentId])
  useDocumentEvent('dragover', (event) => event.preventDefault())
  useDocumentEvent('drop', (event) => {
    event.preventDefault()
    const [file] = event.dataTransfer?.files ?? []
    if (file) open(file).catch(tell)
  })

  return (
    <ThemeStyleProvider.Root mode={isDark ? 'dark' : 'light'}>
      <div className={`${isDark ? 'dark' : 'light'} flex h-screen flex-col bg-desk text-fore-100`}>
        <header className="elevation-sm z-10 flex flex-wrap items-center gap-x-4 gap-y-2 bg-back-100 px-4 py-2 text-sm">
          <Button size="sm" color="primary" onClick={() => input.current?.click()}>
            Open a PDF
          </Button>
          <input
            ref={input}
            type="file"
            accept="application/pdf"
            hidden
            onChange={({ target }) => target.files?.[0] && open(target.files[0]).catch(tell)}
          />
          {Object.entries(SAMPLES).map(([name, make]) => (
            <Button
              key={name}
              size="sm"
              variant="outline"
              onClick={() => open(new File([make()], `${name}.pdf`, { type: 'application/pdf' })).catch(tell)}
            >
              {name}
            </Button>
          ))}
          <Settings viewer={viewer} />
          <Toggle label="Dark" checked={isDark} onValueChange={setIsDark} />
        </header>
        <main className="relative min-h-0 flex-1">
          {documentId && isKnown ? (
            <DocumentViewer
              key={documentId}
              documentKey={{ documentId }}
              viewerRef={viewer}
              noViewportPadding
              onOpenDocumentError={tell}
            />
          ) : (
            <p className="flex h-full items-center justify-center text-fore-200">Drop a PDF here.</p>
          )}
        </main>
      </div>
    </ThemeStyleProvider.Root>
  )
}
