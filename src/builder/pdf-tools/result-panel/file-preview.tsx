import { type ReactNode, useEffect, useState } from 'react'
import { serialQueue } from '@/core/async/calls'
import { extensionForMimeType, isImageMimeType, PDF_MIME_TYPE } from '@/core/files/file-types'
import { useStableCallback } from '@/core/hooks/callbacks'
import { imageToBlob } from '@/core/images/convert'
import { decodeTiff } from '@/core/images/decode'
import { disposeAfter } from '@/documents/files/document-export'
import { sdkGetDocumentFromFile, sdkRasterizePage } from '@/documents/worker/pdf-worker-client'
import { Logo } from '@/ui/icons/logo'
import { cx } from '@/ui/style/class-names'
import type { ToolFile } from '../tool-files'
import { useTool } from '../tool-page/tool-context'
import { KindIcon, KindTag } from './kind-icon'

interface Box {
  readonly width: number
  readonly height: number
}

interface PageOfFile extends Box {
  readonly file: File
  readonly pageIndex: number
  /** No longer, once the list has scrolled on */
  readonly isWanted: () => boolean
}

/** One after the other: a list of large files would fill the memory. */
const drawPage = serialQueue()(async ({ file, pageIndex, width, height, isWanted }: PageOfFile) => {
  if (!isWanted()) return undefined
  const document = await sdkGetDocumentFromFile(file, 'preview')
  if (!document) throw new Error('The file can not be opened')
  const size = { maxWidth: Math.ceil(width * devicePixelRatio), maxHeight: Math.ceil(height * devicePixelRatio) }
  return disposeAfter((opened) => sdkRasterizePage(opened, pageIndex, null, size))(document)
})

type PictureOfFile = Omit<PageOfFile, 'pageIndex'>

/** No browser shows this kind. Scans are large, so what is kept of them is no larger than it is shown. */
const drawTiff = serialQueue()(async ({ file, width, height, isWanted }: PictureOfFile) => {
  if (!isWanted()) return undefined
  const picture = await decodeTiff(file)
  const scale = Math.min(1, (width * devicePixelRatio) / picture.width, (height * devicePixelRatio) / picture.height)
  const resizeWidth = Math.max(1, Math.round(picture.width * scale))
  const small = await createImageBitmap(picture, { resizeWidth, resizeQuality: 'high' })
  picture.close()
  return imageToBlob(small, 'image/png')
})

interface PdfFilePreviewProps extends Box {
  /** A PDF or a picture */
  readonly file: File
  readonly pageIndex?: number
  readonly onError?: (failure: unknown) => void
  readonly onReady?: () => void
  readonly placeholder: ReactNode
}

/** One page of a file that isn't open, as large as the box allows */
export function PdfFilePreview({ file, pageIndex = 0, width, height, placeholder, ...on }: PdfFilePreviewProps) {
  const [source, setSource] = useState<string>()
  const onError = useStableCallback(on.onError)
  const onReady = useStableCallback(on.onReady)
  useEffect(() => {
    let url: string | undefined
    let isGone = false
    const show = (picture: Blob | undefined) => {
      if (isGone || !picture) return
      url = URL.createObjectURL(picture)
      setSource(url)
    }
    const picture = { file, width, height, isWanted: () => !isGone }
    if (file.type === PDF_MIME_TYPE) {
      drawPage({ ...picture, pageIndex }).then(show, (failure) => !isGone && onError?.(failure))
    } else if (/^image\/tiff?$/i.test(file.type)) {
      drawTiff(picture).then(show, (failure) => console.warn('A picture has no preview', failure))
    } else show(file)
    return () => {
      isGone = true
      if (url) URL.revokeObjectURL(url)
    }
  }, [file, pageIndex, width, height, onError])
  if (!source) return placeholder
  return (
    <img
      src={source}
      alt=""
      className="rounded-[3px] bg-white object-contain elevation-sm"
      style={{ maxWidth: width, maxHeight: height }}
      onLoad={onReady}
      // No browser shows some kinds of pictures.
      onError={() => setSource(undefined)}
    />
  )
}

const SIZES = { sm: { width: 42, height: 56 }, lg: { width: 410, height: 600 } } as const

interface FilePreviewProps {
  readonly file: ToolFile
  readonly size?: keyof typeof SIZES
}

const isShown = (type: string) => type === PDF_MIME_TYPE || isImageMimeType(type)

/** The first page of a file, or a sheet that says of which kind it is */
export function FilePreview({ file: toolFile, size = 'sm' }: FilePreviewProps) {
  const { onFileError } = useTool()
  const { file, toExtension } = toolFile
  const box = SIZES[size]
  const kind = toExtension ?? extensionForMimeType(file.type)
  const sheet = (
    <span
      className={cx(
        'flex items-center justify-center rounded-[3px] bg-white text-shade-300',
        size === 'lg' && 'elevation-sm',
      )}
      style={{ ...box, maxWidth: '100%' }}
    >
      {isShown(file.type) ? (
        <Logo width="20%" color="currentColor" />
      ) : (
        <KindIcon kind={kind ?? 'pdf'} size={size === 'lg' ? 96 : 36} />
      )}
    </span>
  )
  if (!isShown(file.type)) return sheet
  return (
    <span className="relative">
      <PdfFilePreview file={file} {...box} placeholder={sheet} onError={(failure) => onFileError(toolFile, failure)} />
      {kind && (
        <KindTag kind={kind} className={size === 'lg' ? 'top-[10%] -left-2.5 text-sm' : 'top-1/4 -left-2 text-[8px]'} />
      )}
    </span>
  )
}
