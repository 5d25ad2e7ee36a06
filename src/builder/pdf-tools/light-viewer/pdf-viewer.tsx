import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import type { SceneItem } from '@/canvas/viewport/scene'
import { EViewport } from '@/canvas/viewport/viewport'
import { useNearItems, useViewport } from '@/canvas/viewport/viewport-context'
import { useViewportScale } from '@/canvas/viewport/viewport-scale'
import { useStableCallback } from '@/core/hooks/callbacks'
import { newUuid } from '@/core/values/ids'
import {
  closeDocument,
  sdkDrawPage,
  sdkGetAllPagesDimensions,
  sdkGetDocumentFromFile,
} from '@/documents/worker/pdf-worker-client'
import { type EngineDocumentRef, RASTER_ZOOM } from '@/pdf-worker/contract'
import { Loading } from '@/ui/kit/loading'
import { buildPageListScene, createPageListViewer, type PageBox } from './page-list-scene'
import { ViewerControls } from './viewer-controls'

const MAX_SCALE = 5
/** Of one page: plans would fill the memory. */
const MAX_PIXELS = 24_000_000
/** A page is drawn anew when the zoom differs by more than this part. */
const RESCALE = 0.1
/** In radii of the view */
const NEAR = 1.5

interface PagePictureProps extends PageBox {
  readonly document: EngineDocumentRef
  readonly index: number
}

function PagePicture({ document, index, width, height }: PagePictureProps) {
  const scale = Math.min(useViewportScale(), MAX_SCALE, Math.sqrt(MAX_PIXELS / (width * height)) / devicePixelRatio)
  const canvas = useRef<HTMLCanvasElement>(null)
  const drawnAt = useRef(0)
  const [isDrawn, setIsDrawn] = useState(false)
  useEffect(() => {
    if (Math.abs(drawnAt.current - scale) / scale < RESCALE) return
    let isOutdated = false
    const show = (picture: ImageBitmap) => {
      const element = canvas.current
      if (isOutdated || !element) return picture.close()
      drawnAt.current = scale
      element.width = picture.width
      element.height = picture.height
      element.getContext('bitmaprenderer')?.transferFromImageBitmap(picture)
      setIsDrawn(true)
    }
    sdkDrawPage(document, index, null, { scale: (scale * devicePixelRatio) / RASTER_ZOOM }).then(show, (failure) =>
      console.warn('A page could not be drawn', failure),
    )
    return () => {
      isOutdated = true
    }
  }, [document, index, scale])
  return (
    <>
      <canvas
        ref={canvas}
        role="img"
        aria-label={`Page ${index + 1}`}
        className="block bg-white"
        style={{ width, height }}
      />
      {!isDrawn && (
        <span className="absolute inset-0 flex items-center justify-center text-shade-300">
          <Loading width={Math.min(width, height) / 12} />
        </span>
      )}
    </>
  )
}

export type RenderPageOverlay = (index: number, page: PageBox, pageCount: number) => ReactNode

interface PagesProps {
  readonly document: EngineDocumentRef
  readonly items: readonly SceneItem[]
  readonly renderPageOverlay: RenderPageOverlay | undefined
}

function Pages({ document, items, renderPageOverlay }: PagesProps) {
  return useNearItems(useViewport(), NEAR).map((index) => {
    const item = items[index]
    if (!item) return null
    const page = { width: item.right - item.left, height: item.bottom - item.top }
    return (
      <div key={item.key} className="absolute overflow-hidden" style={{ left: item.left, top: item.top, ...page }}>
        <PagePicture document={document} index={index} {...page} />
        {renderPageOverlay?.(index, page, items.length)}
      </div>
    )
  })
}

interface OpenFile {
  readonly document: EngineDocumentRef
  readonly pages: readonly PageBox[]
}

/** Keeps the file open in the PDF worker for as long as it is shown. */
function useOpenFile(file: File, onError: ((failure: unknown) => void) | undefined) {
  const [opened, setOpened] = useState<OpenFile & { readonly file: File }>()
  const [failed, setFailed] = useState<File>()
  const tellFailure = useStableCallback(onError)
  useEffect(() => {
    let isGone = false
    const opening = sdkGetDocumentFromFile(file, newUuid())
    const show = async () => {
      const document = await opening
      if (!document || isGone) return
      const pages = await sdkGetAllPagesDimensions(document)
      if (!isGone) setOpened({ file, document, pages })
    }
    show().catch((failure) => {
      if (isGone) return
      setFailed(file)
      tellFailure?.(failure)
    })
    return () => {
      isGone = true
      opening
        .then((document) => document && closeDocument(document))
        .catch((failure) => console.warn('A file was not closed', failure))
    }
  }, [file, tellFailure])
  return { opened: opened?.file === file ? opened : undefined, hasFailed: failed === file }
}

interface PdfViewerProps {
  readonly file: File
  readonly onError?: (failure: unknown) => void
  /** Lies over each page, in points. */
  readonly renderPageOverlay?: RenderPageOverlay
}

/** Shows a PDF that isn't a document of the application: to look at, and nothing more. */
export function PdfViewer({ file, onError, renderPageOverlay }: PdfViewerProps) {
  const { opened, hasFailed } = useOpenFile(file, onError)
  return (
    // On a phone, what stands below stays in its place while the file loads.
    <div className="relative flex min-h-0 w-full flex-1 max-lg:min-h-[60dvh]">
      {opened ? (
        <OpenedViewer key={opened.document.id} {...opened} renderPageOverlay={renderPageOverlay} />
      ) : hasFailed ? (
        <p className="m-auto p-6 text-center">Failed to load PDF</p>
      ) : (
        <Loading className="m-auto" />
      )}
    </div>
  )
}

function OpenedViewer({ document, pages, renderPageOverlay }: OpenFile & Pick<PagesProps, 'renderPageOverlay'>) {
  const scene = useMemo(() => buildPageListScene(pages, document.id), [pages, document])
  const [viewer] = useState(() => createPageListViewer(pages.length))
  return (
    <EViewport
      viewer={viewer}
      scene={scene}
      padding={{ top: 0, right: 0, bottom: 48, left: 0 }}
      maxScale={MAX_SCALE * 2}
      staticChildren={<ViewerControls pageCount={pages.length} />}
    >
      <Pages document={document} items={scene.items} renderPageOverlay={renderPageOverlay} />
    </EViewport>
  )
}
