import type { ReactNode } from 'react'
import type { CaptionSectionVisibility } from '@/annotations/records'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { canvasToolUpdate } from '@/canvas/toolbox/current-tool'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import { Input } from '@/ui/kit/input/input'
import { leaveByKey } from '@/ui/kit/input/typed-text'
import { Field } from '@/ui/kit/property-panel'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { isMixed, type Mixed, useProperty, usePropertySource } from './property-source'

// ---- shown or not ----

interface ToggleRowProps {
  readonly isVisible: boolean | Mixed
  readonly onToggle: () => void
  readonly disabled?: boolean
  readonly children: ReactNode
}

function VisibilityToggleRow({ isVisible, onToggle, disabled, children }: ToggleRowProps) {
  return (
    <label
      className={cx(
        'flex min-h-6 min-w-0 flex-1 items-center gap-2 text-xs pointer-coarse:min-h-9',
        disabled ? 'text-fore-300' : 'cursor-pointer',
      )}
    >
      <Checkbox.Root
        size="sm"
        isChecked={isMixed(isVisible) ? 'indeterminate' : isVisible}
        onCheckedChange={onToggle}
        disabled={disabled ?? false}
      />
      <span className="min-w-0 leading-tight">{children}</span>
    </label>
  )
}

/** A mixed one is hidden for all by the first click. */
const isShown = (display: unknown): boolean | Mixed => (isMixed(display) ? display : display !== 'Hide')
const toggled = (display: unknown) => (display === 'Hide' ? 'Visible' : 'Hide')

// ---- where captions stand ----

interface Placement {
  readonly value: string
  readonly name: string
  /** On a square of 16 */
  readonly drawing: ReactNode
}

const PLACEMENTS = {
  inline: {
    value: 'Inline',
    name: 'Inline',
    drawing: <path d="M0 8h3M13 8h3M5 5.5h6v5H5z" />,
  },
  upright: {
    value: 'Upright',
    name: 'Upright',
    drawing: <path d="M1 15l3-3M12 4l3-3M5 5.5h6v5H5z" />,
  },
  above: {
    value: 'Above',
    name: 'Above',
    drawing: <path d="M0 13h16M5 4.5h6v5H5z" />,
  },
} satisfies Record<string, Placement>

interface PlacementGroupProps {
  readonly label: string
  readonly value: string
  readonly onChange: (value: string) => void
  readonly choices: readonly Placement[]
}

function PlacementGroup({ label, value, onChange, choices }: PlacementGroupProps) {
  return (
    <RadioGroup.Root size="xs" aria-label={label} value={value} onValueChange={onChange}>
      {choices.map((choice) => (
        <RadioGroup.Item
          key={choice.value}
          value={choice.value}
          aria-label={choice.name}
          title={choice.name}
          className="px-1.5"
        >
          <svg aria-hidden viewBox="0 0 16 16" width={16} fill="none" stroke="currentColor" strokeWidth={1.3}>
            {choice.drawing}
          </svg>
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  )
}

const LEADERS = [
  { value: 'true', name: 'On leader lines', drawing: <path d="M2.5 15V4M13.5 15V4M2.5 6.5h11" /> },
  { value: 'false', name: 'Without leader lines', drawing: <path d="M2.5 11.5v-7M13.5 11.5v-7M2.5 8h11" /> },
] satisfies readonly Placement[]

/** Whether new lengths stand beside what they measure, or on it */
export function LeaderLengthChoice({ tool }: { readonly tool: ToolDefinition }) {
  const label = translate('canvas.toolProp.leaderLength')
  return (
    <div className="flex items-center justify-between gap-2 text-xs">
      {label}
      <PlacementGroup
        label={label}
        value={String(tool.hasDefaultLeaderLength ?? true)}
        onChange={(value) => canvasToolUpdate(tool, { hasDefaultLeaderLength: value === 'true' })}
        choices={LEADERS}
      />
    </div>
  )
}

interface CaptionKind {
  readonly display: 'captionDisplay' | 'segmentCaptionDisplay'
  readonly placement: 'captionPlacement' | 'segmentCaptionPlacement'
  readonly placesLabel: string
  readonly places: readonly Placement[]
}

const WHOLE: CaptionKind = {
  display: 'captionDisplay',
  placement: 'captionPlacement',
  placesLabel: 'Place of the caption',
  places: [PLACEMENTS.inline, PLACEMENTS.above],
}
const SEGMENTS: CaptionKind = {
  display: 'segmentCaptionDisplay',
  placement: 'segmentCaptionPlacement',
  placesLabel: "Place of the segments' captions",
  places: [PLACEMENTS.inline, PLACEMENTS.upright, PLACEMENTS.above],
}

interface CaptionDisplayProps {
  readonly kind: CaptionKind
  readonly withPlacement?: boolean
}

/** Whether captions are shown, and where */
function CaptionDisplay({ kind, withPlacement = true }: CaptionDisplayProps) {
  const { display, placement, placesLabel, places } = kind
  const { change } = usePropertySource()
  const shown = useProperty('measure', display)?.value
  const place = useProperty('measure', placement)?.value
  return (
    <div className="flex items-center gap-2">
      <VisibilityToggleRow
        isVisible={isShown(shown)}
        onToggle={() => change('measure', { [display]: toggled(shown) }, true)}
      >
        {translate(`canvas.toolProp.${display}`)}
      </VisibilityToggleRow>
      {withPlacement && (
        <PlacementGroup
          label={placesLabel}
          value={typeof place === 'string' ? place : ''}
          // Whoever chooses a place wants to see the caption there.
          onChange={(value) => change('measure', { [display]: 'Visible', [placement]: value }, true)}
          choices={places}
        />
      )}
    </div>
  )
}

// ---- what captions say ----

function CaptionLabelInput() {
  const label = useProperty('measure', 'captionLabel')
  const source = usePropertySource()
  const name = translate('canvas.toolProp.captionLabel')
  if (!label) return null
  return (
    <Field label={name}>
      <Input
        size="xs"
        variant="outline"
        ghost
        className="pointer-coarse:h-control"
        aria-label={name}
        value={isMixed(label.value) ? '' : (label.value ?? '')}
        placeholder={isMixed(label.value) ? 'Mixed labels...' : undefined}
        onValueChange={(text) => label.change(String(text), false)}
        onBlur={() => source.change('measure', {}, true)}
        onKeyDown={leaveByKey(source.cancel)}
      />
    </Field>
  )
}

type Part = keyof CaptionSectionVisibility

/** What a caption can say, in its order, and whether only lengths or only areas have it */
const PARTS: Readonly<Partial<Record<Part, 'length' | 'area' | 'all'>>> = {
  label: 'all',
  length: 'length',
  perimeter: 'area',
  area: 'area',
  depth: 'all',
  wallArea: 'all',
  volume: 'area',
}

interface CaptionPartsProps {
  readonly hasLengths: boolean
  readonly hasAreas: boolean
  readonly disabled: boolean
}

function CaptionParts({ hasLengths, hasAreas, disabled }: CaptionPartsProps) {
  const parts = useProperty('measure', 'captionSectionVisibility')
  if (!parts) return null
  const shown = isMixed(parts.value) ? undefined : parts.value
  const isOffered = (kind: 'length' | 'area' | 'all') => kind === 'all' || (kind === 'length' ? hasLengths : hasAreas)
  return (
    <div className="flex flex-col pl-6">
      {(Object.entries(PARTS) as [Part, 'length'][]).map(([part, kind]) => {
        if (!isOffered(kind)) return null
        const isVisible = shown?.[part] ?? true
        return (
          <VisibilityToggleRow
            key={part}
            isVisible={isVisible}
            disabled={disabled}
            onToggle={() => parts.change({ [part]: isMixed(isVisible) || !isVisible })}
          >
            {translate(`canvas.toolProp.captionSectionVisibility.${part}`)}
          </VisibilityToggleRow>
        )
      })}
    </div>
  )
}

interface CaptionAttributesProps {
  readonly hasLengths: boolean
  readonly hasAreas: boolean
  /** A single line, whose caption has a choice of places */
  readonly hasPlacement: boolean
  /** A chain, each part of which has a caption */
  readonly hasSegments: boolean
}

/** What the captions of measurements say, and where */
export function CaptionAttributes({ hasLengths, hasAreas, hasPlacement, hasSegments }: CaptionAttributesProps) {
  const isHidden = useProperty('measure', 'captionDisplay')?.value === 'Hide'
  return (
    <>
      <CaptionLabelInput />
      <div className="flex flex-col gap-1">
        <CaptionDisplay kind={WHOLE} withPlacement={hasPlacement} />
        <CaptionParts hasLengths={hasLengths} hasAreas={hasAreas} disabled={isHidden} />
      </div>
      {hasSegments && <CaptionDisplay kind={SEGMENTS} />}
    </>
  )
}
