import { Toolbar } from 'radix-ui'
import { type ReactNode, useState } from 'react'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { canvasToolUpdate } from '@/canvas/toolbox/current-tool'
import { isVisibleColor } from '@/core/values/colors'
import { COLORED_PARTS } from '@/sync/style-edits'
import { ColoredIcon } from '@/ui/icons/colored-icon'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { useSeenColor } from '@/ui/kit/seen-color'
import { swatchBackground } from '@/ui/kit/swatches'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { LINK_LOOKS, LinkLookPicture, useLinkLook } from '../../tool-properties/hyperlink-panel'
import { FONT_SIZES } from '../../tool-properties/property-sections'
import { isMixed, PropertySourceProvider, useProperty } from '../../tool-properties/property-source'
import { AmountField, THICKNESS_OPTIONS } from '../../tool-properties/thickness-opacity'
import { TAPE_WIDTHS } from '../../tool-properties/tool-panel-table'
import { useToolProperties } from '../../tool-properties/tool-source'
import { type ColoredPart, ColorPresets } from '../style-presets/color-presets'
import { ThicknessPresets, type ThicknessRange } from '../style-presets/thickness-presets'
import { leaveFocusToPage } from '../tool-buttons/tool-button'
import { SignatureStrip } from './signature-strip'

interface StripProps {
  readonly tool: ToolDefinition
  /** There is room for the widths at hand, beside the one in use. */
  readonly hasWidths: boolean
}

interface SegmentsProps<Key extends string> {
  readonly label: string
  readonly segments: readonly { readonly key: Key; readonly label: string; readonly picture: ReactNode }[]
  readonly value: Key | undefined
  readonly onChange: (key: Key) => void
}

/** A choice of two or three, each a stop of the toolbar's arrows */
function Segments<Key extends string>({ label, segments, value, onChange }: SegmentsProps<Key>) {
  return (
    <fieldset aria-label={label} className="flex gap-0.5 rounded-md bg-back-200 p-0.5">
      {segments.map((segment) => (
        <Toolbar.Button key={segment.key} asChild>
          <IconButton
            label={segment.label}
            isOn={segment.key === value}
            className="h-6 w-7 rounded-sm pointer-coarse:h-8 pointer-coarse:w-9"
            onClickCapture={leaveFocusToPage}
            onClick={() => onChange(segment.key)}
          >
            {segment.picture}
          </IconButton>
        </Toolbar.Button>
      ))}
    </fieldset>
  )
}

const PARTS = {
  text: translate('canvas.toolProp.textColor'),
  outline: translate('canvas.toolProp.stroke'),
  fill: translate('canvas.toolProp.fill'),
  link: translate('canvas.toolProp.color'),
} as const satisfies Record<ColoredPart, string>

/** A letter, a ring or a disc in the colour of this part */
function PartPicture({ part }: { readonly part: ColoredPart }) {
  const value = useProperty(part, COLORED_PARTS[part].color)?.value
  const color = typeof value === 'string' ? value : undefined
  const seenColor = useSeenColor(color)
  if (part === 'text') return <ColoredIcon icon={ICON_DEFINITIONS.text} width={12} color={color} />
  return (
    <span
      aria-hidden
      className={cx(
        'size-3.5 rounded-full forced-color-adjust-none shadow-[inset_0_0_0_1px_rgb(128_128_128/0.4)]',
        part === 'outline' && 'mask-[radial-gradient(circle,transparent_3px,black_4px)]',
      )}
      style={{ background: swatchBackground(part === 'outline' && color ? seenColor : color) }}
    />
  )
}

const LINE: ThicknessRange = { min: 0.25, max: 64, options: THICKNESS_OPTIONS }
const LETTERS: ThicknessRange = { min: 6, max: 64, options: FONT_SIZES }
const TAPE: ThicknessRange = { min: 1, max: 100, options: TAPE_WIDTHS }

/** How wide the line is, or how large the letters are */
function Width({ tool, hasWidths }: StripProps) {
  const letters = useProperty('text', 'strokeWidth')
  const line = useProperty('outline', 'strokeWidth')
  const tape = useProperty('fill', 'strokeWidth')
  const color = useProperty(tool.type === 'tape' ? 'fill' : 'outline', tool.type === 'tape' ? 'fill' : 'stroke')?.value
  const width = letters ?? line ?? (tool.type === 'tape' ? tape : null)
  if (!width || isMixed(width.value)) return null
  const range = letters ? LETTERS : line ? LINE : TAPE
  return (
    <>
      {hasWidths && !letters && (
        <ThicknessPresets
          tool={tool}
          color={typeof color === 'string' && isVisibleColor(color) ? color : undefined}
          {...range}
        />
      )}
      <Toolbar.Button asChild>
        <AmountField
          label={translate(letters ? 'canvas.toolProp.size' : 'canvas.toolProp.thickness')}
          unit={translate('canvas.toolProp.thickness.unit')}
          value={width.value ?? 0}
          onChange={width.change}
          {...range}
        />
      </Toolbar.Button>
    </>
  )
}

function LinkLook() {
  const { look, choose } = useLinkLook()
  const segments = (Object.keys(LINK_LOOKS) as (keyof typeof LINK_LOOKS)[]).map((key) => ({
    key,
    label: LINK_LOOKS[key].name,
    picture: <LinkLookPicture look={key} />,
  }))
  return <Segments label={translate('canvas.toolProp.style')} segments={segments} value={look} onChange={choose} />
}

const EraserPicture = ({ isPart }: { readonly isPart: boolean }) => (
  <svg
    aria-hidden
    viewBox="0 0 22 12"
    width={22}
    fill="none"
    stroke="currentColor"
    strokeWidth={1.8}
    strokeLinecap="round"
  >
    <path d="M1 6c2-6 4-6 6 0" strokeDasharray={isPart ? undefined : '0.1 3.2'} />
    <path d="M7 6c2 6 6 6 8 0" strokeDasharray="0.1 3.2" />
    <path d="M15 6c2-6 4-6 6 0" strokeDasharray={isPart ? undefined : '0.1 3.2'} />
  </svg>
)

const ERASERS = [
  { key: 'whole', label: 'Erase whole markups', picture: <EraserPicture isPart={false} /> },
  { key: 'part', label: 'Erase parts of strokes', picture: <EraserPicture isPart /> },
] as const

/** What a tool draws with: its colours and widths, each a press away */
export function ToolPropertyStrip({ tool, hasWidths }: StripProps) {
  const source = useToolProperties(tool.id)
  const parts = (Object.keys(PARTS) as ColoredPart[]).filter((part) => source.has(part, COLORED_PARTS[part].color))
  const [chosen, setChosen] = useState(parts[0])
  const part = chosen && parts.includes(chosen) ? chosen : parts[0]
  if (tool.name === 'eraser') {
    return (
      <Segments
        label="Eraser"
        segments={ERASERS}
        value={tool.isPartialEraser ? 'part' : 'whole'}
        onChange={(key) => canvasToolUpdate(tool, { isPartialEraser: key === 'part' })}
      />
    )
  }
  if (tool.name === 'signature') return <SignatureStrip tool={tool} hasColors={hasWidths} />
  // Calibrating draws a line that doesn't stay.
  if (!part || tool.isForAnnotation === false) return null
  return (
    <PropertySourceProvider value={source}>
      {parts.length > 1 && (
        <Segments
          label="Properties of"
          segments={parts.map((key) => ({ key, label: PARTS[key], picture: <PartPicture part={key} /> }))}
          value={part}
          onChange={setChosen}
        />
      )}
      <ColorPresets
        key={part}
        toolId={tool.id}
        part={part}
        withNone={part === 'fill' ? parts.length > 1 : part === 'outline' && tool.name === 'text'}
      />
      {part === 'link' ? <LinkLook /> : <Width tool={tool} hasWidths={hasWidths} />}
    </PropertySourceProvider>
  )
}
