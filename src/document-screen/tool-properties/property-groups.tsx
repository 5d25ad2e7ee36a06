import { type ReactNode, useState } from 'react'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { isVisibleColor } from '@/core/values/colors'
import type { EditGroup } from '@/documents/annotations/collection'
import { ICON_DEFINITIONS, type IconDefinition, STATE_ICONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { useSeenColor } from '@/ui/kit/seen-color'
import { Tooltip } from '@/ui/kit/tooltip'
import { type PropertyName, useProperty } from './property-source'

interface Group {
  readonly label: string
  readonly icon: IconDefinition
  /** Its icon shows this colour. */
  readonly color: readonly [group: EditGroup, name: PropertyName]
}

const GROUPS = {
  measure: { label: 'Measurement', icon: ICON_DEFINITIONS.measurement, color: ['outline', 'stroke'] },
  outline: { label: 'Stroke', icon: ICON_DEFINITIONS.stroke, color: ['outline', 'stroke'] },
  text: { label: 'Text', icon: ICON_DEFINITIONS.text, color: ['text', 'stroke'] },
  fill: { label: 'Fill', icon: ICON_DEFINITIONS.fill, color: ['fill', 'fill'] },
  link: { label: 'Link', icon: STATE_ICONS.link, color: ['link', 'stroke'] },
  caption: { label: 'Caption', icon: ICON_DEFINITIONS.comment, color: ['caption', 'captionColor'] },
} as const satisfies Record<string, Group>

export type PropertyGroupKey = keyof typeof GROUPS

function GroupIcon({ group }: { readonly group: PropertyGroupKey }) {
  const { icon, color } = GROUPS[group]
  const value = useProperty(...(color as (typeof GROUPS)['outline']['color']))?.value
  const seenColor = useSeenColor(typeof value === 'string' && isVisibleColor(value) ? value : undefined)
  return <QlIcon icon={icon} width={12} style={{ color: seenColor }} />
}

type Form = 'full' | 'text' | 'icon'

const formFor = (width: number, count: number): Form => {
  if (width >= 84 * count + 48) return 'full'
  return width >= 64 * count + 66 ? 'text' : 'icon'
}

interface PropertyGroupsProps {
  readonly groups: readonly PropertyGroupKey[]
  readonly children: (active: PropertyGroupKey) => ReactNode
}

/** One group of properties at a time, where there is no room for all */
export function PropertyGroups({ groups, children }: PropertyGroupsProps) {
  const [chosen, setChosen] = useState(groups[0])
  const [form, setForm] = useState<Form>('full')
  const measure = useResizeObserverRef<HTMLDivElement>(([entry]) => {
    if (entry) setForm(formFor(entry.contentRect.width, groups.length))
  })
  const active = chosen && groups.includes(chosen) ? chosen : groups[0]
  if (!active) return null
  const other = groups.length === 2 ? groups.find((group) => group !== active) : undefined
  return (
    <div className="flex min-w-0 flex-col gap-3">
      <div ref={measure}>
        <RadioGroup.Root
          size="xs"
          aria-label="Properties of"
          value={active}
          onValueChange={(group) => setChosen(group as PropertyGroupKey)}
          className="w-full"
        >
          {groups.map((group) => {
            const { label } = GROUPS[group]
            const item = (
              <RadioGroup.Item
                key={group}
                value={group}
                aria-label={label}
                // Of two groups, whoever presses the one that is open means the other.
                onClick={() => group === active && other && setChosen(other)}
                className="min-w-8 gap-1.5 pointer-coarse:min-h-9"
              >
                {form !== 'text' && <GroupIcon group={group} />}
                {form !== 'icon' && label}
              </RadioGroup.Item>
            )
            if (form !== 'icon') return item
            return (
              <Tooltip key={group} content={label} size="xs" side="bottom">
                {item}
              </Tooltip>
            )
          })}
        </RadioGroup.Root>
      </div>
      {children(active)}
    </div>
  )
}
