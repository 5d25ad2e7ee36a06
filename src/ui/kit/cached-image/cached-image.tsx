import { type ComponentType, type CSSProperties, type ReactNode, type Ref, useEffect, useState } from 'react'
import { useLatestRef } from '@/core/hooks/values'
import { loadImageElement } from '@/core/images/load'
import { useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { cx } from '../../style/class-names'
import { Loading } from '../loading'
import { fetchImage, type ImageRequest, selectImageUrl } from './image-cache'

type Part = ComponentType<{ className?: string; style?: CSSProperties }>

interface LegacyImageProps {
  src?: string | null | undefined
  /** Shows a picture of this page's own at once, without waiting for it to load. */
  instantBlob?: boolean
  isError?: boolean
  forceLoading?: boolean
  onLoad?: (image: HTMLImageElement) => void
  onError?: () => void
  loading?: ReactNode
  loadingComponent?: Part
  loadingStyle?: CSSProperties
  loadingClassName?: string
  error?: ReactNode
  errorComponent?: Part
  errorStyle?: CSSProperties
  errorClassName?: string
  /** For both stand-ins */
  altStyle?: CSSProperties
  altClassName?: string
  component?: ComponentType<object> | 'img'
  imageRef?: Ref<HTMLImageElement>
  className?: string
  style?: CSSProperties
  [attribute: string]: unknown
}

function ImageError({ className, style }: { className?: string; style?: CSSProperties }) {
  return <QlIcon icon={ICON_DEFINITIONS.imageError} className={cx('text-fore-300', className)} style={style} />
}

interface Loaded {
  of: string
  image: { src: string } | null
}

function useLoadedImage({ src, instantBlob, onLoad, onError }: LegacyImageProps) {
  const [loaded, setLoaded] = useState<Loaded | null>(null)
  const [isLoadingError, setIsLoadingError] = useState(false)
  const latest = useLatestRef({ onLoad, onError })
  const isInstant = Boolean(instantBlob && src?.startsWith('blob'))

  useEffect(() => {
    if (!src || isInstant) return
    let isCurrent = true
    loadImageElement(src).then(
      (image) => {
        if (!isCurrent) return
        latest.current.onLoad?.(image)
        setIsLoadingError(false)
        setLoaded({ of: src, image })
      },
      () => {
        if (!isCurrent) return
        latest.current.onError?.()
        setIsLoadingError(true)
        setLoaded(null)
      },
    )
    return () => {
      isCurrent = false
    }
  }, [src, isInstant, latest])

  if (!src) return { image: null, isLoadingError }
  if (isInstant) return { image: { src }, isLoadingError }
  return { image: loaded?.of === src ? loaded.image : null, isLoadingError }
}

/** The drawing half of `ApiImage`: something is to be seen also while the image loads and when it can't be loaded. */
function LegacyImage({
  src,
  instantBlob,
  isError = false,
  forceLoading = false,
  onLoad,
  onError,
  loading,
  loadingComponent: LoadingPart = Loading,
  loadingStyle,
  loadingClassName,
  error,
  errorComponent: ErrorPart = ImageError,
  errorStyle,
  errorClassName,
  altStyle,
  altClassName,
  component: Component = 'img',
  imageRef,
  ...rest
}: LegacyImageProps) {
  const { image, isLoadingError } = useLoadedImage({ src, instantBlob, onLoad, onError })
  if (isLoadingError || isError) {
    return error ?? <ErrorPart {...rest} style={errorStyle ?? altStyle} className={errorClassName ?? altClassName} />
  }
  if (!image || forceLoading) {
    return (
      loading ?? <LoadingPart {...rest} style={loadingStyle ?? altStyle} className={loadingClassName ?? altClassName} />
    )
  }
  return <Component {...{ alt: '', ref: imageRef, src: image.src }} {...rest} />
}

export interface ApiImageProps extends LegacyImageProps, Pick<ImageRequest, 'maxAge' | 'headers'> {
  /** Names the image in the cache; by default its address does. */
  srcKey?: string | null | undefined
  /** Whether the picture goes through the cache: by default when it comes from elsewhere. */
  isApiUrl?: boolean | undefined
}

const isRemote = (src: string | null | undefined) => Boolean(src) && !/^(blob|data|\/)/.test(src ?? '')

/** An image that is fetched once and kept, also for the next visit. */
export function ApiImage({
  src,
  srcKey = src,
  isApiUrl = isRemote(src),
  isError: initialError = false,
  maxAge,
  headers,
  ...rest
}: ApiImageProps) {
  const apiSrc = useStoreSelector(selectImageUrl(srcKey))
  const [isError, setIsError] = useState(initialError)
  const latest = useLatestRef({ apiSrc, maxAge, headers })

  useEffect(() => {
    if (!isApiUrl || !src || latest.current.apiSrc) return
    let isCurrent = true
    const finish = (image: unknown) => {
      if (isCurrent) setIsError(image === null)
    }
    const { maxAge, headers } = latest.current
    fetchImage({ url: src, urlKey: srcKey ?? src, maxAge, headers }).then(finish, () => finish(null))
    return () => {
      isCurrent = false
    }
  }, [src, srcKey, isApiUrl, latest])

  return <LegacyImage {...rest} src={isApiUrl ? apiSrc : src} isError={isError} />
}
