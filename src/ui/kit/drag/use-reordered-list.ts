import { useMemo, useState } from 'react'
import { useLatestRef } from '@/core/hooks/values'
import type { ReorderChange, ReorderHandlers } from './reorder-drag'

/** Takes `from` out of its place and puts it where `to` was. */
export function moveValue<Value>(list: readonly Value[], { from, to }: ReorderChange<Value>): readonly Value[] {
  const target = list.indexOf(to)
  if (target < 0 || !list.includes(from)) return list
  return list.filter((value) => value !== from).toSpliced(target, 0, from)
}

/** What comes or goes while the user drags */
function followList<Value>(order: readonly Value[], list: readonly Value[]): readonly Value[] {
  const [present, known] = [new Set(list), new Set(order)]
  return [...order.filter((value) => present.has(value)), ...list.filter((value) => !known.has(value))]
}

/** The order to draw, and what a `DragReorder` needs to change it. The owner hears of it once, at the end of a drag. */
export function useReorderedList<Value>(list: readonly Value[], onChange: (order: readonly Value[]) => void) {
  const [preview, setPreview] = useState<readonly Value[] | null>(null)
  const latest = useLatestRef({ list, preview, onChange })
  const [handlers] = useState<ReorderHandlers<Value>>(() => ({
    onReorder: (change) => setPreview((order) => moveValue(order ?? latest.current.list, change)),
    onCancel: () => setPreview(null),
    onDropDone() {
      const { preview: order, list: now, onChange: report } = latest.current
      if (order) report(followList(order, now))
      setPreview(null)
    },
  }))
  const order = useMemo(() => (preview ? followList(preview, list) : list), [preview, list])
  return [order, handlers] as const
}
