import { RadioGroup } from 'radix-ui'
import { cx } from '@/ui/style/class-names'

const COLUMNS = ['left', 'center', 'right']

interface PositionPickerProps {
  readonly value: string
  /** Also the middle of the page */
  readonly hasCenter?: boolean
  readonly disabled?: boolean
  readonly onChange: (position: string) => void
}

/** Where on the page, shown on a small one */
export const PositionPicker = ({ value, hasCenter = false, disabled = false, onChange }: PositionPickerProps) => (
  <RadioGroup.Root
    aria-label="Position Picker"
    value={value}
    disabled={disabled}
    onValueChange={onChange}
    className={cx(
      'grid h-32 w-25 shrink-0 grid-cols-3 overflow-hidden rounded-md border border-fore-400',
      disabled && 'opacity-40',
    )}
  >
    {['top', 'center', 'bottom'].map((row) =>
      row === 'center' && !hasCenter ? (
        <span key={row} className="col-span-3 bg-back-300" />
      ) : (
        COLUMNS.map((column) => (
          <RadioGroup.Item
            key={row + column}
            value={`${row}-${column}`}
            aria-label={`Position ${row}-${column}`}
            className="group flex items-center justify-center hover:bg-back-200 data-[state=checked]:bg-primary-500/10"
          >
            <span className="size-1.5 rounded-full bg-fore-400 group-data-[state=checked]:size-3 group-data-[state=checked]:bg-primary-500" />
          </RadioGroup.Item>
        ))
      ),
    )}
  </RadioGroup.Root>
)
