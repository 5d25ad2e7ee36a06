import type { ReactNode } from 'react'
import { PALETTES } from '@/annotations/palettes'
import { useStoreSelector } from '@/core/store/access'
import { PropertySection, type SectionKey } from '@/ui/kit/property-panel'
import { translate } from '@/ui/messages/lookup'
import { ColorControl } from './color-controls'
import { LengthEndsPicker, LineEndsPicker } from './line-end-pickers'
import { useProperty, usePropertySource } from './property-source'
import { BorderStylePicker, StrokeStylePicker } from './stroke-style-pickers'
import { OpacityControl, ThicknessControl } from './thickness-opacity'

// What can be set, group by group, for the tool in hand and for the selection alike. Each control shows itself only where
// something has its property.

/** Measured lengths end in few ways, and alike unless the user wants it otherwise: so do other lines together with them. */
function LineEnds() {
  const { hasType } = usePropertySource()
  if (!useProperty('outline', 'endStyle')) return null
  return hasType('length') ? <LengthEndsPicker /> : <LineEndsPicker />
}

/** Dashes, borders and ends of lines */
export const LineStyleProperties = () => (
  <>
    <StrokeStylePicker />
    <BorderStylePicker />
    <LineEnds />
  </>
)

interface LineSectionProps {
  /** Under which the user finds it open or closed again */
  readonly settingsKey: SectionKey
}

export const LineStyleSection = (props: LineSectionProps) => (
  <PropertySection label={translate('canvas.toolProp.lineStyle')} collapsible secondary {...props}>
    <LineStyleProperties />
    <OpacityControl group="outline" />
  </PropertySection>
)

export const StrokeProperties = ({ settingsKey = ['shape', 'lineStyle'] }: Partial<LineSectionProps>) => (
  <>
    <ColorControl group="outline" />
    <ThicknessControl />
    <LineStyleSection settingsKey={settingsKey} />
  </>
)

export const FillProperties = () => (
  <>
    <ColorControl group="fill" />
    <OpacityControl group="fill" />
  </>
)

// ---- text ----

export const FONT_SIZES = [6, 8, 10, 12, 14, 16, 20, 32, 42, 64]
const FONT_SCALE = [10, 11, 12, 14, 16, 18, 20, 30, 42, 53]

export const FontSizeControl = () => (
  <ThicknessControl
    group="text"
    label={translate('canvas.toolProp.size')}
    min={6}
    max={64}
    step={1}
    scale={FONT_SCALE}
    options={FONT_SIZES}
  />
)

export const TextColorProperties = () => (
  <>
    <ColorControl group="text" />
    <OpacityControl group="text" />
  </>
)

const BORDER_WIDTHS = [1, 2, 5, 10]

/** Around a text; of a callout, its leader too */
export function TextBorderProperties() {
  const source = usePropertySource()
  const min = useStoreSelector((state) => (source.read(state, 'outline', 'type') === 'text' ? 0 : 0.5))
  return (
    <>
      <ThicknessControl min={min} max={15} inputMax={15} scale={BORDER_WIDTHS} options={BORDER_WIDTHS} />
      <ColorControl group="outline" />
      <OpacityControl group="outline" />
      <PropertySection
        label={translate('canvas.toolProp.lineStyle')}
        collapsible
        secondary
        defaultOpen
        settingsKey={['text', 'lineStyle']}
      >
        <StrokeStylePicker label={translate('canvas.toolProp.borderStyle')} />
      </PropertySection>
    </>
  )
}

// ---- captions ----

const CAPTION_SIZES = [2, 4, 6, 8, 12, 16, 24, 32]
const CAPTION_SCALE = [2, 4, 6, 8, 12, 16, 24]

const Titled = ({ label, children }: { readonly label: string; readonly children: ReactNode }) => (
  <PropertySection label={label} secondary>
    {children}
  </PropertySection>
)

/** The letters of a measurement's caption, and what lies behind them */
export const CaptionAppearance = () => (
  <>
    <Titled label={translate('canvas.toolProp.captionTextHeading')}>
      <ThicknessControl
        group="caption"
        name="captionFontSize"
        label={translate('canvas.toolProp.size')}
        min={1}
        max={32}
        inputMax={32}
        step={1}
        scale={CAPTION_SCALE}
        options={CAPTION_SIZES}
      />
      <ColorControl group="caption" name="captionColor" colors={PALETTES.captionText} />
    </Titled>
    <Titled label={translate('canvas.toolProp.captionBackgroundHeading')}>
      <ColorControl group="caption" colors={PALETTES.captionBackground} />
      <OpacityControl group="caption" />
    </Titled>
  </>
)
