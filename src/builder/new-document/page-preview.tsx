import type { ReactNode } from 'react'
import type { CustomTemplate } from '@/account/custom-templates'
import { GridView } from '@/canvas/pages/page-grids'
import type { PageOrientation } from '@/documents/store/page-sizes'
import { ApiImage } from '@/ui/kit/cached-image/cached-image'
import { cx } from '@/ui/style/class-names'
import { paperColorHex, toPageSize } from './document-draft'

/** Names the picture of a template's page in the cache of images. */
export const templateImageKey = (id: string): string => `documentTemplates/${id}/0`

interface PagePreviewProps {
  readonly width: number
  readonly color?: string
  readonly grid?: string
  readonly orientation?: PageOrientation
  readonly template?: CustomTemplate | undefined
  readonly isChosen?: boolean
  readonly children?: ReactNode
}

/** A small page on its paper, with its lines or as its template shows it */
export function PagePreview({
  width,
  color = 'white',
  grid,
  orientation,
  template,
  isChosen,
  children,
}: PagePreviewProps) {
  const look = cx(
    'overflow-hidden rounded-[3px] forced-color-adjust-none shadow-[0_0_0_1px_rgb(128_128_128/0.4)]',
    isChosen && 'ring-2 ring-primary-500 ring-offset-2 ring-offset-back',
  )
  if (template) {
    // It takes the room of the others, so that the names below stand in line.
    const room = { width, height: width * Math.SQRT2 }
    const page = toPageSize(template.pageSize) ?? room
    const scale = Math.min(room.width / page.width, room.height / page.height)
    return (
      <span className="flex items-center justify-center" style={room}>
        <span
          className={cx('flex items-center justify-center bg-white text-shade-300', look)}
          style={{ width: page.width * scale, height: page.height * scale }}
        >
          <ApiImage
            src={template.thumbnailBlob ?? templateImageKey(template.id)}
            srcKey={templateImageKey(template.id)}
            isApiUrl
            className="max-h-full max-w-full"
          />
        </span>
      </span>
    )
  }
  return (
    <GridView
      grid={grid === 'blank' ? null : grid}
      width={width}
      {...(orientation && { orientation })}
      className={look}
      style={{ background: paperColorHex(color) }}
    >
      {children}
    </GridView>
  )
}
