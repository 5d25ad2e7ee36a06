import type { ComponentProps, ReactNode } from 'react'
import { GridView } from '@/canvas/pages/page-grids'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { cx } from '@/ui/style/class-names'
import { fetchPictureAt, useCloudPicture } from './cloud-picture'

/** A page that somebody keeps to begin new ones with */
export interface CustomTemplate {
  readonly id: string
  /** "595x842", in points */
  readonly pageSize: string
  /** Where its picture is; signed addresses change. */
  readonly thumbnailBlob?: string | undefined
}

interface Frame {
  readonly width: number
  readonly height: number
  readonly isSelected?: boolean | undefined
}

const look = (isSelected = false) =>
  cx(
    'relative overflow-hidden rounded-sm bg-white forced-color-adjust-none elevation-xs',
    isSelected && 'outline-2 outline-primary-500 outline-offset-2',
  )

/** Never larger than life */
export function CustomTemplateView({
  template,
  width,
  height,
  isSelected,
}: Frame & { readonly template: CustomTemplate }) {
  const { id, pageSize, thumbnailBlob = '' } = template
  const { url, isMissing } = useCloudPicture(`documentTemplates/${id}/0`, true, fetchPictureAt(thumbnailBlob))
  const [pageWidth = width, pageHeight = height] = pageSize.split('x').map(Number)
  const scale = Math.min(width / pageWidth, height / pageHeight, 1)
  return (
    <div
      className={cx('grid place-items-center', look(isSelected))}
      style={{ width: pageWidth * scale, height: pageHeight * scale }}
    >
      {url && <img src={url} alt="" draggable={false} className="size-full" />}
      {isMissing && <QlIcon icon={ICON_DEFINITIONS.imageError} width={width / 4} className="text-shade-300" />}
    </div>
  )
}

interface PagePreviewProps
  extends Frame,
    Pick<ComponentProps<typeof GridView>, 'grid' | 'orientation' | 'margin' | 'renderOptions'> {
  readonly color?: string | undefined
  readonly template?: CustomTemplate | undefined
  /** Lies on the page. */
  readonly children?: ReactNode
}

/** A page as it will be: a template of the user's own, or a blank one with its colour and lines */
export const PagePreview = ({ template, width, height, isSelected, color = '#ffffff', ...grid }: PagePreviewProps) =>
  template ? (
    <CustomTemplateView {...{ template, width, height, isSelected }} />
  ) : (
    <GridView {...grid} width={width} className={look(isSelected)} style={{ backgroundColor: color }} />
  )
