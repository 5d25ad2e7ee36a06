import { memo } from 'react'
import { AnnotationErrorBoundary } from '@/canvas/renderers/annotation-error-boundary'
import { AnnotationPreview } from '@/canvas/renderers/annotation-preview'
import type { LibraryMarkup } from '@/sync/markup-library/saved-markups'
import { cx } from '@/ui/style/class-names'

interface MarkupPreviewProps extends Pick<LibraryMarkup, 'annotations'> {
  readonly size: number
  readonly className?: string
}

/** Saved markups as they would lie on paper, which is white in the dark, too */
export const MarkupPreview = memo(function MarkupPreview({ annotations, size, className }: MarkupPreviewProps) {
  return (
    <span
      className={cx('flex shrink-0 overflow-hidden rounded-sm bg-white', className)}
      style={{ width: size, height: size }}
    >
      <AnnotationErrorBoundary subject={annotations}>
        <AnnotationPreview annotations={annotations} size={size} center padding={Math.max(2, size / 16)} />
      </AnnotationErrorBoundary>
    </span>
  )
})
