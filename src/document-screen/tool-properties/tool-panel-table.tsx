/*
 * Decides which property controls a tool gets and renders them. ToolPropertyPanel finds the
 * component for the tool's name in TOOL_PANELS and hands it the tool, the document and isExpanded;
 * null there means that nothing is rendered. Panels with several groups pass them to Grouped,
 * which either stacks them or lets PropertyGroups show one at a time. The controls receive no
 * values from here, only hints such as the group or the range. The settingsKey paths of
 * collapsible sections match entries in DEFAULT_TOOL_PROP_GROUP_SETTINGS where a default is given.
 */
import type { ReactNode } from 'react'
import { isAreaType, isLengthType } from '@/annotations/kinds'
import type { CatalogueToolId, ToolDefinition } from '@/annotations/tool-catalogue'
import { TOOL_TRAITS } from '@/annotations/tool-traits'
import type { DocumentKey } from '@/core/values/document-keys'
import { SignatureBank } from '@/signatures/bank/signature-bank'
import { PropertyPanelBase, PropertySection, type SectionSettings } from '@/ui/kit/property-panel'
import { translate } from '@/ui/messages/lookup'
import { CaptionAttributes, LeaderLengthChoice } from './caption-inputs'
import { ColorControl } from './color-controls'
import { HyperlinkPanel } from './hyperlink-panel'
import { InkPanel } from './ink-panel'
import { DepthInputs } from './measurement-inputs'
import { type PropertyGroupKey, PropertyGroups } from './property-groups'
import {
  CaptionAppearance,
  FillProperties,
  FontSizeControl,
  LineStyleSection,
  StrokeProperties,
  TextBorderProperties,
  TextColorProperties,
} from './property-sections'
import { SpellCheckSwitch } from './spell-check-switch'
import { StampPropertyPanel } from './stamp-panel'
import { OpacityControl, ThicknessControl } from './thickness-opacity'
import { usePageIdInView } from './tool-preview'

interface ToolPanelProps {
  readonly tool: ToolDefinition
  readonly documentKey: DocumentKey | null
  /** All that there is, one below the other; else one group at a time */
  readonly isExpanded: boolean
}

interface GroupedProps {
  readonly isExpanded: boolean
  /**
   * The order in which the keys are written is the order on screen, since Grouped takes it from
   * Object.keys. The content follows its title in each pair.
   */
  readonly groups: Readonly<Partial<Record<PropertyGroupKey, readonly [title: string, content: ReactNode]>>>
}

/**
 * When not expanded, only the keys go to PropertyGroups, which calls back with the active one to
 * get its content; the titles are used in the expanded form alone. Object.keys returns plain
 * strings, hence the cast.
 */
function Grouped({ isExpanded, groups }: GroupedProps) {
  const keys = Object.keys(groups) as PropertyGroupKey[]
  if (!isExpanded) return <PropertyGroups groups={keys}>{(active) => groups[active]?.[1]}</PropertyGroups>
  return keys.map((key) => (
    <PropertySection key={key} label={groups[key]?.[0]}>
      {groups[key]?.[1]}
    </PropertySection>
  ))
}

const text = translate

/**
 * These pairs are built once, when the module loads, and shared by several panels, so their titles
 * are translated at that moment. The titles written inside the panels are looked up on each render
 * instead.
 */
const STROKE = [text('canvas.toolProp.stroke'), <StrokeProperties key="stroke" />] as const
const FILL = [text('canvas.toolProp.fill'), <FillProperties key="fill" />] as const
const CAPTION = [text('canvas.toolProp.caption'), <CaptionAppearance key="caption" />] as const
const BORDER = [text('canvas.toolProp.border'), <TextBorderProperties key="border" />] as const

const ShapePanel = ({ isExpanded }: ToolPanelProps) => (
  <Grouped isExpanded={isExpanded} groups={{ outline: STROKE, fill: FILL }} />
)

/**
 * Serves three tools. A polyLine gets only colour and thickness, while line and arrow get the full
 * stroke controls. Their settingsKey starts with the tool's own name, so opening the line style of
 * one leaves that of the other alone.
 */
const LinePanel = ({ tool: { name } }: ToolPanelProps) =>
  name === 'polyLine' ? (
    <>
      <ColorControl group="outline" />
      <ThicknessControl />
    </>
  ) : (
    <StrokeProperties settingsKey={[name, 'lineStyle']} />
  )

/**
 * Font size comes first and colour sits in a collapsible section below it. That section's label
 * depends on isExpanded, because only the expanded form shows the group's own title above it.
 */
const TextPanel = ({ isExpanded }: ToolPanelProps) => (
  <>
    <SpellCheckSwitch />
    <Grouped
      isExpanded={isExpanded}
      groups={{
        text: [
          text('canvas.toolProp.fontSize'),
          <>
            <FontSizeControl />
            <PropertySection
              label={text(isExpanded ? 'canvas.toolProp.textColor' : 'canvas.toolProp.appearance')}
              collapsible
              secondary
              settingsKey={['text', 'appearance']}
            >
              <TextColorProperties />
            </PropertySection>
          </>,
        ],
        outline: BORDER,
        fill: FILL,
      }}
    />
  </>
)

/**
 * The reverse of TextPanel: colour comes first and font size is in the collapsible section. Its
 * state is kept under 'callout', apart from that of 'text'.
 */
const CalloutPanel = ({ isExpanded }: ToolPanelProps) => (
  <>
    <SpellCheckSwitch />
    <Grouped
      isExpanded={isExpanded}
      groups={{
        text: [
          text('canvas.toolProp.textColor'),
          <>
            <TextColorProperties />
            <PropertySection
              label={text(isExpanded ? 'canvas.toolProp.fontSize' : 'canvas.toolProp.textAppearance')}
              collapsible
              secondary
              settingsKey={['callout', 'appearance']}
            >
              <FontSizeControl />
            </PropertySection>
          </>,
        ],
        outline: BORDER,
        fill: FILL,
      }}
    />
  </>
)

/**
 * The part that area and length tools share. It looks at the tool's type, not its name, so a
 * tool's own copy gets the same inputs. Placement and leader length are for 'length' alone,
 * segments for 'polyLength' alone. It calls a hook, so it must stay a component and not be called
 * as a plain function.
 */
const Measured = ({ tool, tool: { type }, documentKey }: Pick<ToolPanelProps, 'tool' | 'documentKey'>) => (
  <>
    <DepthInputs title={text('canvas.toolProp.depth')} pageId={usePageIdInView(documentKey)} />
    <CaptionAttributes
      hasAreas={isAreaType(type)}
      hasLengths={isLengthType(type)}
      hasPlacement={type === 'length'}
      hasSegments={type === 'polyLength'}
    />
    {type === 'length' && <LeaderLengthChoice tool={tool} />}
  </>
)

const AreaPanel = (props: ToolPanelProps) => (
  <>
    <Measured {...props} />
    <Grouped isExpanded={props.isExpanded} groups={{ outline: STROKE, fill: FILL, caption: CAPTION }} />
  </>
)

/**
 * Used for length, polyLength and perimeter alike. They share the 'length' settings, so a section
 * closed for one is closed for the others, too.
 */
const LengthPanel = (props: ToolPanelProps) => (
  <>
    <Measured {...props} />
    <ColorControl group="outline" />
    <ThicknessControl />
    <LineStyleSection settingsKey={['length', 'lineStyle']} />
    <PropertySection label={text('canvas.toolProp.caption')} collapsible secondary settingsKey={['length', 'caption']}>
      <CaptionAppearance />
    </PropertySection>
  </>
)

const TextStrokePanel = () => (
  <>
    <ColorControl group="outline" />
    <OpacityControl group="outline" />
  </>
)

/**
 * Ends at 90 although the panel allows 100, just as TapePanel cuts the maximum off its scale.
 */
const HIGHLIGHTER_SCALE = [20, 25, 30, 35, 40, 45, 50, 65, 80, 90]

const HighlighterPanel = () => (
  <>
    <ThicknessControl max={100} inputMax={100} scale={HIGHLIGHTER_SCALE} />
    <ColorControl group="outline" />
    <OpacityControl group="outline" />
  </>
)

export const TAPE_WIDTHS = [10, 20, 30, 40, 50, 80, 90, 100]

/**
 * Everything here edits the fill group, unlike the highlighter, whose colour belongs to the
 * outline. The scale drops the last width and runs from 10 to 90, while the options offer 100 as
 * well; a new largest width therefore has to be the last in TAPE_WIDTHS and needs a higher max.
 */
const TapePanel = () => (
  <>
    <ThicknessControl
      group="fill"
      min={1}
      max={100}
      inputMax={100}
      scale={TAPE_WIDTHS.slice(0, -1)}
      options={TAPE_WIDTHS}
    />
    <PropertySection label={text('canvas.toolProp.appearance')} secondary>
      <ColorControl group="fill" />
    </PropertySection>
  </>
)

const CalibrationPanel = () => (
  <p className="py-4 text-center text-sm text-fore-200">Trace a known measurement to calibrate the drawing scale</p>
)

type Panel = (props: ToolPanelProps) => ReactNode

/**
 * TOOL_PANELS must have an entry for each CatalogueToolId, so a new tool doesn't compile until
 * somebody picks a panel or states with this that it has none.
 */
const NOTHING_TO_SET = null

/** Keyed by the name of the catalogue's tool, which copies on the user's own toolbars keep. */
const TOOL_PANELS: Readonly<Record<CatalogueToolId, Panel | null>> = {
  ink: InkPanel,
  line: LinePanel,
  text: TextPanel,
  area: AreaPanel,
  arrow: LinePanel,
  cloud: ShapePanel,
  stamp: StampPropertyPanel,
  length: LengthPanel,
  ellipse: ShapePanel,
  polygon: ShapePanel,
  polyLine: LinePanel,
  callout: CalloutPanel,
  highlighter: HighlighterPanel,
  rectangle: ShapePanel,
  polyLength: LengthPanel,
  perimeter: LengthPanel,
  rectangleArea: AreaPanel,
  volume: AreaPanel,
  textStrike: TextStrokePanel,
  textHighlight: FillProperties,
  textSquiggly: TextStrokePanel,
  textUnderline: TextStrokePanel,
  hyperlink: HyperlinkPanel,
  signature: SignatureBank,
  calibration: CalibrationPanel,
  tape: TapePanel,
  select: NOTHING_TO_SET,
  lassoSelect: NOTHING_TO_SET,
  textSelect: NOTHING_TO_SET,
  eraserSelect: NOTHING_TO_SET,
  pan: NOTHING_TO_SET,
  eraser: NOTHING_TO_SET,
  laserPointer: NOTHING_TO_SET,
  note: NOTHING_TO_SET,
  image: NOTHING_TO_SET,
  snapshot: NOTHING_TO_SET,
  bookmark: NOTHING_TO_SET,
  markupLibrary: NOTHING_TO_SET,
  textCleaner: NOTHING_TO_SET,
  imgFromCamera: NOTHING_TO_SET,
  audio: NOTHING_TO_SET,
  redaction: NOTHING_TO_SET,
  pin: NOTHING_TO_SET,
}

/**
 * Also true for tools whose trait is 'library', even if their entry in the table is null. So a
 * true result doesn't promise that ToolPropertyPanel renders something.
 */
export const hasToolPanel = ({ name }: Pick<ToolDefinition, 'name'>): boolean =>
  Boolean(TOOL_PANELS[name]) || TOOL_TRAITS[name].panel === 'library'

export function ToolPropertyPanel(props: ToolPanelProps) {
  // Capitalised because JSX takes a lowercase tag for an HTML element. A null entry is returned as
  // it is, which leaves out the padded frame, too.
  const Panel = TOOL_PANELS[props.tool.name]
  return (
    Panel && (
      <PropertyPanelBase className="px-4 pb-4">
        <Panel {...props} />
      </PropertyPanelBase>
    )
  )
}

/** Sections that nobody has opened or closed yet */
export const DEFAULT_TOOL_PROP_GROUP_SETTINGS: SectionSettings = {
  ink: { smartInking: false },
  shape: { lineStyle: true, pattern: true },
  line: { lineStyle: true },
  length: { lineStyle: true },
  arrow: { lineStyle: true },
  text: { appearance: true, styleAlignment: false },
  signature: { formFilling: true },
  callout: { appearance: true },
}
