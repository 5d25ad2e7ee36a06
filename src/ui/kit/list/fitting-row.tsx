import { type ComponentProps, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { useMergedRefs } from '@/core/hooks/refs'
import { cx } from '../../style/class-names'

export interface RowForm {
  /** The width of the row from which the form is chosen, also where a narrower row had room for it */
  readonly from?: number
}

interface FittingRowProps<Form extends object> extends Omit<ComponentProps<'div'>, 'children'> {
  /** From the widest to the narrowest, which has to fit everywhere */
  readonly forms: readonly (Form & RowForm)[]
  /** Names what stands in the row: other things need other widths. */
  readonly content: string
  readonly children: (form: Form) => ReactNode
}

/** Shows the first of its forms that has room, before anybody sees another one. */
export function FittingRow<Form extends object>({
  forms,
  content,
  children,
  className,
  ref,
  ...rest
}: FittingRowProps<Form>) {
  const inner = useRef<HTMLDivElement>(null)
  /** The widths of forms that were too wide; the others haven't been too wide yet. */
  const needed = useRef(new Map<string, number>())
  const [chosen, setChosen] = useState(0)
  const index = Math.min(chosen, forms.length - 1)
  const keyOf = (form: number) => `${content} ${form}`

  function choose() {
    const room = inner.current?.parentElement?.clientWidth
    if (!inner.current || !room) return
    const width = inner.current.offsetWidth
    if (width > room) needed.current.set(keyOf(index), width)
    const first = forms.findIndex(({ from = 0 }, form) => Math.max(from, needed.current.get(keyOf(form)) ?? 0) <= room)
    setChosen(first < 0 ? forms.length - 1 : first)
  }
  useLayoutEffect(choose)
  const chooseNow = () => flushSync(choose)
  const observeRoom = useResizeObserverRef<HTMLDivElement>(chooseNow)
  const observeContent = useResizeObserverRef<HTMLDivElement>(chooseNow)

  return (
    <div ref={useMergedRefs(observeRoom, ref)} className={cx('min-w-0 overflow-hidden', className)} {...rest}>
      <div ref={useMergedRefs(inner, observeContent)} className="flex h-full w-max min-w-full items-center">
        {forms[index] && children(forms[index])}
      </div>
    </div>
  )
}
