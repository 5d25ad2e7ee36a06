/*
 * Sets up the pen: its type, thickness, colour and opacity, followed by switches that stay
 * disabled. The pen types are shown as pictures, each made by running one sample stroke through
 * the preview geometry with the tool's current settings. A chosen type is written straight to the
 * tool, whereas the colour control works on the 'outline' group of the property source.
 */
import { useMemo } from 'react'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { canvasToolUpdate } from '@/canvas/toolbox/current-tool'
import { composeMatrices, scaleMatrix, translationMatrix } from '@/core/geometry/matrices'
import { pathToString } from '@/core/geometry/path-commands'
import { Switch } from '@/ui/kit/checkbox-switch'
import { PropertySection } from '@/ui/kit/property-panel'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { type MessageKey, translate } from '@/ui/messages/lookup'
import { ColorControl } from './color-controls'
import { buildPreviewInkStroke } from './preview-geometry'
import { SAMPLE_INK_STROKE } from './sample-stroke'
import { OpacityControl, ThicknessControl } from './thickness-opacity'

/**
 * Without null, which the tool uses for the fixed pen. PenTypes translates between the two.
 */
type PenType = NonNullable<ToolDefinition['penType']>

/**
 * penType is what the tool stores, key is the part of the message names that differs. They are not
 * interchangeable: 'variable' has its texts under 'pro'.
 */
const PEN_TYPES: readonly { readonly penType: PenType; readonly key: 'basic' | 'pro' | 'calligraphy' }[] = [
  { penType: 'fixed', key: 'basic' },
  { penType: 'variable', key: 'pro' },
  { penType: 'calligraphy', key: 'calligraphy' },
]

/** The sample stroke, 34 units wide in a square of 48 */
const INTO_DISC = composeMatrices(translationMatrix(-145, -365), scaleMatrix(0.137, 0.137), translationMatrix(7, 16))

/** What the pen does to one and the same stroke of the hand */
function PenPicture({ tool, penType }: { readonly tool: ToolDefinition; readonly penType: PenType }) {
  // The type of this picture replaces the tool's own, and the other settings are kept, so the
  // pictures follow a change of the tool. The memo spares the geometry when a render brings the
  // same tool object and type.
  const path = useMemo(
    () => pathToString(buildPreviewInkStroke(1, { ...tool, penType }, SAMPLE_INK_STROKE, INTO_DISC)),
    [tool, penType],
  )
  // The path is filled, not stroked, so the line colour serves as its fill. With a stroke opacity
  // of 0 or none the tool's fill is taken instead, and without any colour the picture takes that
  // of the text around it.
  const color = tool.strokeOpacity ? tool.stroke : tool.fill
  return (
    <svg aria-hidden viewBox="0 0 48 48" width={48} className="shrink-0">
      <path d={path} fill={color ?? 'currentColor'} />
    </svg>
  )
}

/**
 * A radio group needs a text as its value, so a missing type is shown as 'fixed', and choosing
 * 'fixed' writes null back. Choosing 'variable' or 'calligraphy' writes that very name.
 */
function PenTypes({ tool }: { readonly tool: ToolDefinition }) {
  return (
    <RadioGroup.Root
      aria-label="Pen"
      className="w-full items-stretch justify-between bg-transparent p-0"
      value={tool.penType ?? 'fixed'}
      onValueChange={(penType) =>
        canvasToolUpdate(tool, { penType: penType === 'fixed' ? null : (penType as PenType) })
      }
    >
      {PEN_TYPES.map(({ penType, key }) => (
        <RadioGroup.Item
          key={penType}
          value={penType}
          size={null}
          className="group/pen min-w-0 flex-1 flex-col justify-start gap-0.5 rounded-lg px-0.5 py-1 text-center whitespace-normal"
          activeClassName="hidden"
        >
          <span className="rounded-full bg-white ring-1 ring-fore-500 group-data-[state=checked]/pen:ring-2 group-data-[state=checked]/pen:ring-ink-400">
            <PenPicture tool={tool} penType={penType} />
          </span>
          <span className="mt-1 text-xs font-semibold">{translate(`canvas.toolProp.ink.${key}.title`)}</span>
          <span className="text-2xs leading-tight text-fore-200">
            {translate(`canvas.toolProp.ink.${key}.description`)}
          </span>
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  )
}

/** Shown so that people know of it: this application doesn't offer it. */
function UnavailableFeature({ feature }: { readonly feature: 'pressure' | 'toLine' | 'toShape' }) {
  // The satisfies check makes the compiler refuse a feature that lacks a title or a description
  // among the messages.
  const textOf = (part: 'title' | 'description') =>
    translate(`canvas.toolProp.ink.${feature}.${part}` satisfies MessageKey)
  return (
    <label className="flex items-center gap-3 text-fore-300">
      <span className="min-w-0 flex-1">
        <span className="block text-sm">{textOf('title')}</span>
        <span className="block text-xs">{textOf('description')}</span>
      </span>
      <Switch size="sm" checked={false} disabled />
    </label>
  )
}

/**
 * The tool itself is needed by the pen types alone. The colour control finds its values through
 * the property source.
 */
export const InkPanel = ({ tool }: { readonly tool: ToolDefinition }) => (
  <>
    <PenTypes tool={tool} />
    <ThicknessControl />
    <PropertySection label={translate('canvas.toolProp.appearance')}>
      <ColorControl group="outline" />
      <OpacityControl group="outline" />
    </PropertySection>
    <PropertySection label="Smart inking" collapsible settingsKey={['ink', 'smartInking']}>
      <UnavailableFeature feature="pressure" />
      <UnavailableFeature feature="toLine" />
      <UnavailableFeature feature="toShape" />
    </PropertySection>
  </>
)
