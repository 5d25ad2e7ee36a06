import { Fragment, useEffect, useRef, useState } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DropdownMenu } from '@/ui/kit/menu'
import type { LayerSection } from '../layer-model/layer-groups'

interface LayerMenuItemsProps {
  readonly sections: readonly LayerSection[]
  readonly currentLayerId?: string | null | undefined
  /** How many of the selected markups lie on each layer */
  readonly counts?: ReadonlyMap<string, number> | undefined
  readonly showSectionLabels?: boolean
  readonly onSelect: (layerId: string) => void
}

/** More than fit on a screen: a menu of thousands opens as fast as one of ten. */
const STEP = 100

/** Stands where the menu goes on, and tells when the user comes near. */
function MoreBelow({ onNear }: { readonly onNear: () => void }) {
  const mark = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && onNear(), { rootMargin: '400px' })
    if (mark.current) observer.observe(mark.current)
    return () => observer.disconnect()
  }, [onNear])
  return <div ref={mark} />
}

/** The layers of a document as the entries of a menu */
export function LayerMenuItems({
  sections,
  currentLayerId,
  counts,
  showSectionLabels = true,
  onSelect,
}: LayerMenuItemsProps) {
  const [limit, setLimit] = useState(STEP)
  return sections.map(({ key, label, items }, index) => (
    <Fragment key={key}>
      {index > 0 && <DropdownMenu.Separator />}
      {showSectionLabels && label && (
        <DropdownMenu.Label className="px-2 pt-1 pb-0.5 text-2xs text-fore-200">{label}</DropdownMenu.Label>
      )}
      {items.slice(0, limit).map((layer) => {
        const count = counts?.get(layer.id) ?? 0
        const isChosen = count > 0 || layer.id === currentLayerId
        return (
          <DropdownMenu.MenuItem
            key={layer.id}
            type="checkbox"
            checked={isChosen}
            textValue={layer.label}
            onSelect={() => onSelect(layer.id)}
          >
            <span title={layer.label} className="max-w-60 min-w-0 flex-1 truncate">
              {layer.label}
            </span>
            {counts && counts.size > 1 && count > 0 ? (
              <span className="text-fore-200 tabular-nums">({count})</span>
            ) : (
              isChosen && <QlIcon icon={ICON_DEFINITIONS.check} width={12} />
            )}
          </DropdownMenu.MenuItem>
        )
      })}
      {items.length > limit && <MoreBelow key={limit} onNear={() => setLimit(limit + STEP)} />}
    </Fragment>
  ))
}
