import { useEffect, useState } from 'react'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { matrixScale, toCssMatrix } from '@/core/geometry/matrices'
import { annotationImageResources } from '@/documents/annotations/resources'
import { MissingPicture, WaitingPicture } from './picture-placeholders'
import type { RendererProps } from './renderer-props'
import { Path, ShapeBase } from './shapes'

interface Loaded {
  readonly key: string
  /** Missing when there is no picture to be had. */
  readonly url?: string
}

/** Holds a picture as long as a markup shows it. Nothing while it loads. */
function usePicture(key = '', isRemote = false): Loaded | undefined {
  const [loaded, setLoaded] = useState<Loaded>({ key: '' })
  useEffect(() => {
    if (!key) return
    let isShown = true
    const show = (picture: Loaded) => isShown && setLoaded(picture)
    annotationImageResources.get(key, key, isRemote).then(
      ({ url }) => show({ key, url }),
      (failure) => {
        console.warn('The picture of a markup is missing', key, failure)
        show({ key })
      },
    )
    return () => {
      isShown = false
      void annotationImageResources.release(key)
    }
  }, [key, isRemote])
  return loaded.key === key ? loaded : undefined
}

export function Image(props: RendererProps<'image'>) {
  const { annotation } = props
  const [file] = annotation.resourceReferences ?? []
  const picture = usePicture(file?.key, file?.isRemote)
  const Placeholder = picture || !file ? MissingPicture : WaitingPicture
  const { x, y, width, height } = getAnnotationGeometry(annotation).drawable()
  return (
    <ShapeBase
      {...props}
      fillOutline
      draw={(drawing) => {
        if (drawing.outline) return <Path {...drawing} />
        return (
          <g transform={`${toCssMatrix(annotation.matrix)} scale(1 -1)`}>
            {picture?.url ? (
              <image
                href={picture.url}
                {...{ x, y, width, height }}
                opacity={annotation.opacity}
                preserveAspectRatio="none"
              />
            ) : (
              <g transform={`translate(${x} ${y})`}>
                <Placeholder {...{ width, height }} scale={matrixScale(annotation.matrix)} />
              </g>
            )}
          </g>
        )
      }}
    />
  )
}
