import { useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { clamp } from '@/core/values/numbers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import { UncontrolledWhenFocusedInput } from '@/ui/kit/input/input'
import { leaveByKey } from '@/ui/kit/input/typed-text'
import { changeBuilderView, selectBuilderView } from '../../kept-view'
import { useBuilder } from '../builder-state'

/** The pages behind which a document is cut that is split after every so many; never the last one */
const everyNthPage = (pageIds: readonly string[], count: number): string[] =>
  pageIds.filter((_, index) => (index + 1) % count === 0 && index < pageIds.length - 1)

/** Cuts the document into parts of one length. A cut made by hand ends that. */
export function SplitControl() {
  const { pageIds, splits, setSplits } = useBuilder()
  const { splitEvery: kept } = useStoreSelector(selectBuilderView)
  const [count, setCount] = useState(kept || 1)
  const most = Math.max(1, pageIds.length - 1)
  const regular = everyNthPage(pageIds, count)
  const isRegular = splits.size === regular.length && regular.every((id) => splits.has(id))
  const isOn = kept === count && splits.size > 0 && isRegular

  function splitEvery(wanted: number) {
    const next = clamp(Math.round(wanted) || 1, 1, most)
    setCount(next)
    changeBuilderView({ splits: everyNthPage(pageIds, next), splitEvery: next })
  }
  function toggle() {
    if (!isOn) return splitEvery(count)
    setSplits.clear()
  }
  const step = (label: string, icon: keyof typeof ICON_DEFINITIONS, next: number) => (
    <Button
      size={null}
      aria-label={label}
      disabled={next < 1 || next > most}
      className="h-full w-6 justify-center"
      onClick={() => splitEvery(next)}
    >
      <QlIcon icon={ICON_DEFINITIONS[icon]} width={8} />
    </Button>
  )
  return (
    <div className="flex items-center gap-1.5 text-2xs whitespace-nowrap text-fore-200">
      <label className="flex cursor-pointer items-center gap-1.5">
        <Checkbox.Root
          size="xs"
          {...(isOn && { variant: 'plain', color: 'primary' })}
          aria-label="Split after every"
          isChecked={isOn}
          onCheckedChange={toggle}
        />
        <span className="max-sm:hidden">Split after every</span>
        <span className="sm:hidden">every</span>
      </label>
      <span className="flex h-control items-stretch overflow-hidden rounded-md border border-fore-400 text-fore-100">
        {step('Fewer pages', 'minus', count - 1)}
        <UncontrolledWhenFocusedInput
          size={null}
          inputMode="numeric"
          aria-label="Pages in each part"
          value={count}
          onValueChange={(text) => Number(text) > 0 && splitEvery(Number(text))}
          onKeyDown={leaveByKey(() => {})}
          className="w-8 border-0 text-center text-xs tabular-nums"
        />
        {step('More pages', 'plus', count + 1)}
      </span>
      pages
    </div>
  )
}
