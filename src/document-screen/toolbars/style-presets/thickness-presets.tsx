import { Toolbar } from 'radix-ui'
import { useState } from 'react'
import { DEFAULT_QUICK_CHOICES, type ToolDefinition } from '@/annotations/tool-catalogue'
import { canvasToolUpdate } from '@/canvas/toolbox/current-tool'
import { closeToolMenu } from '@/canvas/toolbox/tool-menu'
import { clamp, readNumber, roundTo, writeNumber } from '@/core/values/numbers'
import { ValueOptions } from '@/ui/kit/input/value-field'
import { Popover } from '@/ui/kit/popover'
import { useSeenColor } from '@/ui/kit/seen-color'
import { StrokeGlyph } from '@/ui/kit/stroke-glyph'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { BarPopover } from '../tool-buttons/bar-popover'
import { leaveFocusToPage } from '../tool-buttons/tool-button'

export interface ThicknessRange {
  readonly min: number
  readonly max: number
  readonly options: readonly number[]
}

/** The widths of presets are told apart by what is drawn, not by what they measure. */
function presetGlyphWidth(widths: readonly number[], width: number, isPen: boolean): number {
  const widest = Math.max(0, ...widths)
  const largest = (widths.length - 0.5) * (isPen ? 3.2 : 1.8)
  return widest > 0 ? Math.max(1, (largest * width) / widest) : 1
}

interface ThicknessMenuProps extends ThicknessRange {
  readonly value: number
  readonly onChange: (value: number) => void
}

function ThicknessMenu({ value, min, max, options, onChange }: ThicknessMenuProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const unit = translate('canvas.toolProp.thickness.unit')
  function finish() {
    const number = readNumber(typed ?? '')
    setTyped(null)
    const next = roundTo(clamp(number, min, max))
    if (Number.isFinite(number) && next !== value) onChange(next)
  }
  return (
    <div className="w-20 p-1">
      <label className="mb-1 flex h-control items-center rounded-sm border border-fore-400 px-2 text-xs focus-within:border-primary-500">
        <input
          aria-label={translate('canvas.toolProp.thickness')}
          inputMode="decimal"
          className="w-0 flex-1 bg-transparent text-right tabular-nums outline-none"
          value={typed ?? writeNumber(value)}
          onFocus={({ currentTarget }) => currentTarget.select()}
          onChange={({ currentTarget }) => setTyped(currentTarget.value)}
          onBlur={finish}
          onKeyDown={({ key }) => key === 'Enter' && finish()}
        />
        <span className="ml-1 text-fore-200">{unit}</span>
      </label>
      <div role="listbox" aria-label={translate('canvas.toolProp.thickness')} className="max-h-56 overflow-auto">
        <ValueOptions options={options} isChosen={(option) => option === value} unit={unit} onChoose={onChange} />
      </div>
    </div>
  )
}

interface ThicknessPresetsProps extends ThicknessRange {
  readonly tool: ToolDefinition
  readonly color: string | undefined
}

/** The widths that a tool has at hand. A press draws with one of them; the next one replaces it by another. */
export function ThicknessPresets({ tool, color, ...range }: ThicknessPresetsProps) {
  const seenColor = useSeenColor(color)
  const [used, setUsed] = useState<number>()
  const [openIndex, setOpenIndex] = useState<number>()
  const widths = tool.strokeSet ?? DEFAULT_QUICK_CHOICES.strokeSet
  // The same width may stand there twice.
  const active =
    used !== undefined && widths[used] === tool.strokeWidth ? used : widths.indexOf(tool.strokeWidth ?? Number.NaN)
  function use(index: number, strokeWidth: number) {
    setUsed(index)
    setOpenIndex(undefined)
    if (strokeWidth !== tool.strokeWidth || strokeWidth !== widths[index]) {
      canvasToolUpdate(tool, { strokeWidth, strokeSet: widths.with(index, strokeWidth) })
    }
  }
  return (
    <fieldset aria-label={translate('canvas.toolProp.thickness')} className="flex items-center px-1">
      {widths.map((width, index) => (
        <Popover.Root
          // biome-ignore lint/suspicious/noArrayIndexKey: a preset is its place; its width changes.
          key={index}
          open={openIndex === index}
          onOpenChange={(open) => {
            if (open && index !== active) return use(index, width)
            if (open) closeToolMenu()
            setOpenIndex(open ? index : undefined)
          }}
        >
          <Popover.Trigger asChild>
            <Toolbar.Button
              aria-label={`${translate('canvas.toolProp.thickness.preset')} ${index + 1}`}
              aria-pressed={index === active}
              className={cx(
                'flex h-5 w-8 cursor-pointer items-center justify-center rounded-md border text-fore-300 hover:bg-back-200',
                index !== active && 'border-transparent',
              )}
              style={index === active ? { borderColor: seenColor } : undefined}
              onClickCapture={leaveFocusToPage}
            >
              <StrokeGlyph
                width={presetGlyphWidth(widths, width, tool.type === 'ink')}
                color={index === active ? seenColor : undefined}
              />
            </Toolbar.Button>
          </Popover.Trigger>
          <BarPopover>
            <ThicknessMenu value={width} onChange={(next) => use(index, next)} {...range} />
          </BarPopover>
        </Popover.Root>
      ))}
    </fieldset>
  )
}
