import { type KeyboardEvent, useRef } from 'react'
import { clamp, readNumber, roundTo, writeNumber } from '@/core/values/numbers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Draggable } from '@/ui/kit/drag/draggable'
import { Input } from '@/ui/kit/input/input'
import { useTypedText } from '@/ui/kit/input/typed-text'
import { useLiveEdit } from '@/ui/kit/live-edit'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'

const PIXELS_PER_STEP = 2

interface NumberFieldProps {
  readonly label: string
  /** Null where markups differ */
  readonly value: number | null
  readonly min?: number
  readonly disabled?: boolean
  readonly labelClassName?: string
  /** What a text stands for; not a number for one that makes no sense */
  readonly read?: (text: string) => number
  /** While the hand drags; null takes it back. */
  readonly onPreview: (value: number | null) => void
  readonly onCommit: (value: number) => void
}

/** A number that can be typed, stepped, or pulled at its name */
export function NumberField({
  label,
  value,
  min = Number.NEGATIVE_INFINITY,
  disabled = false,
  labelClassName = 'w-3',
  read = readNumber,
  onPreview,
  onCommit,
}: NumberFieldProps) {
  const start = useRef(0)
  const within = (next: number) => roundTo(clamp(next, min, Number.POSITIVE_INFINITY))

  function commit(next: number) {
    forget()
    const rounded = within(next)
    if (value === null || roundTo(value) !== rounded) onCommit(rounded)
    else onPreview(null)
  }
  const pull = useLiveEdit<number | null>({
    value,
    onChange(next, isFinal) {
      if (next === null) return
      if (isFinal) commit(next)
      else onPreview(next)
    },
    onCancel: () => onPreview(null),
  })
  const { typed, type, forget, leaving } = useTypedText((text) => {
    const number = read(text)
    if (Number.isFinite(number)) commit(number)
  })
  const current = () => {
    const number = read(typed ?? '')
    return Number.isFinite(number) ? number : (value ?? 0)
  }
  const stepBy = (count: number) => commit(current() + count)

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    const steps = { ArrowUp: 1, ArrowDown: -1 }[event.key]
    if (steps === undefined) return leaving.onKeyDown(event)
    event.preventDefault()
    event.stopPropagation()
    stepBy(event.shiftKey ? 10 * steps : steps)
  }

  const name = <span className={cx('block shrink-0 text-xs text-fore-200', labelClassName)}>{label}</span>
  return (
    <div className="flex min-w-0 items-center gap-1.5">
      {disabled ? (
        name
      ) : (
        <Draggable
          threshold={0}
          mouseThreshold={0}
          className="cursor-ew-resize touch-none select-none hover:text-fore-100"
          onPointerDown={(event) => {
            start.current = current()
            pull.begin(event)
          }}
          onDragMove={({ x }) => pull.move(within(start.current + Math.round(x / PIXELS_PER_STEP)))}
        >
          {name}
        </Draggable>
      )}
      <div className="group/number relative min-w-0 flex-1">
        <Input
          size="xs"
          variant="outline"
          ghost
          inputMode="decimal"
          aria-label={label}
          disabled={disabled}
          value={typed ?? (pull.shown === null ? '' : writeNumber(roundTo(pull.shown)))}
          placeholder={value === null ? translate('selectionMenu.mixed') : undefined}
          onValueChange={type}
          onFocus={(event) => event.currentTarget.select()}
          onBlur={leaving.onBlur}
          onKeyDown={onKeyDown}
          className="w-full pr-5 pointer-coarse:h-control"
        />
        {!disabled && (
          <span className="absolute inset-y-px right-px flex w-4 flex-col">
            {[1, -1].map((direction) => (
              <Button
                key={direction}
                size={null}
                tight
                tabIndex={-1}
                aria-label={`${direction > 0 ? 'Increase' : 'Decrease'} ${label}`}
                className="flex-1 justify-center text-fore-300"
                // The field keeps the focus, and with it what is typed there.
                onPointerDown={(event) => event.preventDefault()}
                onClick={() => stepBy(direction)}
              >
                <QlIcon icon={ICON_DEFINITIONS.chevronDown} width={6} className={direction > 0 ? 'rotate-180' : ''} />
              </Button>
            ))}
          </span>
        )}
      </div>
    </div>
  )
}
