import type { WheelEvent } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getMarkups, getRecentMarkups } from '@/sync/markup-library/saved-markups'
import { Button } from '@/ui/kit/button/button'
import { ScrollArea } from '@/ui/kit/scroll-area'
import { cx } from '@/ui/style/class-names'
import { useLibrary } from './library-context'
import { MarkupPreview } from './markup-preview'

const SIZE = 32

/** A wheel that turns up and down moves the row, too. */
const scrollSideways = ({ currentTarget, deltaX, deltaY }: WheelEvent<HTMLElement>) =>
  currentTarget.querySelector('[data-scroll-sensor]')?.scrollBy({ left: deltaX ? 0 : deltaY })

/** What was placed lately, the last one first */
export function RecentMarkups() {
  const { activeId, pick } = useLibrary()
  const collection = useStoreSelector(getMarkups)
  const recent = useStoreSelector(getRecentMarkups)
    .flatMap((id) => collection[id] ?? [])
    .toReversed()
  return (
    <section aria-label="Recently used" className="flex flex-col gap-1 px-4 pb-2">
      <h3 className="text-fore-200 text-xs">Recently used</h3>
      {recent.length === 0 ? (
        <p className="py-1 text-fore-200 text-xs">No recent markups</p>
      ) : (
        <ScrollArea.Navigable horizontal size={16} onWheel={scrollSideways}>
          <div className="flex gap-1.5 p-0.5">
            {recent.map(({ id, name, annotations }) => (
              <Button
                key={id}
                size={null}
                title={name}
                aria-label={name}
                aria-pressed={id === activeId}
                onClick={() => pick(id)}
                className={cx('rounded-sm', id === activeId ? 'ring-2 ring-ink-400' : 'ring-1 ring-fore-500')}
              >
                <MarkupPreview annotations={annotations} size={SIZE} />
              </Button>
            ))}
          </div>
        </ScrollArea.Navigable>
      )}
    </section>
  )
}
