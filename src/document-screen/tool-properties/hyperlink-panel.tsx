/*
 * Edits how the area of a link is marked, and the colour, opacity and thickness of that mark. The
 * user sees one choice of four, but it is stored as a link style and a stroke style. choiceOf
 * folds the two into a choice for display, and choose unfolds a choice through LINK_LOOKS and
 * writes it back together with a fitting width. While the link style is empty, the panel covers
 * the other controls with a message.
 */
import type { ReactNode } from 'react'
import { LINK_STYLES, type LinkStyle } from '@/annotations/vocabulary'
import type { EditedProperties } from '@/documents/annotations/collection'
import { Field } from '@/ui/kit/property-panel'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { ColorControl } from './color-controls'
import { isMixed, useProperty, usePropertySource } from './property-source'
import { PropertyGroup } from './stroke-style-pickers'
import { OpacityControl, ThicknessControl } from './thickness-opacity'

type Choice = 'stroke' | 'dashed' | 'underline' | 'none'

/**
 * What a choice writes and how its button looks. isDashed is needed because both frames share one
 * linkStyle.
 */
interface ChoiceLook {
  readonly name: string
  readonly linkStyle: LinkStyle
  readonly isDashed: boolean
  /**
   * Drawn inside the 16 by 16 view box of LinkLookPicture, which also sets the stroke unless a
   * part has its own class.
   */
  readonly picture: ReactNode
}

/**
 * The order of the keys is the order of the buttons, since LinkStylePicker maps over the entries.
 */
export const LINK_LOOKS: Readonly<Record<Choice, ChoiceLook>> = {
  stroke: {
    name: 'Frame',
    linkStyle: LINK_STYLES.stroke,
    isDashed: false,
    picture: <path d="M2 3h12v10H2z" />,
  },
  dashed: {
    name: 'Dashed frame',
    linkStyle: LINK_STYLES.stroke,
    isDashed: true,
    picture: <path d="M2 3h12v10H2z" strokeDasharray="2 1.5" />,
  },
  underline: {
    name: 'Underline',
    linkStyle: LINK_STYLES.underline,
    isDashed: false,
    picture: (
      <>
        <path d="M4.5 2.5h7M8 2.5v7" className="stroke-fore-300" />
        <path d="M2 13.5h12" />
      </>
    ),
  },
  none: {
    name: 'None',
    linkStyle: LINK_STYLES.none,
    isDashed: false,
    picture: (
      <g className="stroke-fore-300">
        <circle cx="8" cy="8" r="6" />
        <path d="M3.8 12.2l8.4-8.4" />
      </g>
    ),
  },
}

/**
 * The order of the tests matters: a mixed value gives no choice, an underline ignores the stroke
 * style, and whatever isn't a frame, a missing style included, counts as 'none'. A frame with
 * stroke style 0 is 'stroke', with 2 it is 'dashed'.
 */
function choiceOf(linkStyle: unknown, strokeStyle: unknown): Choice | undefined {
  if (isMixed(linkStyle) || isMixed(strokeStyle)) return undefined
  if (linkStyle === LINK_STYLES.underline) return 'underline'
  if (linkStyle !== LINK_STYLES.stroke) return 'none'
  return strokeStyle ? 'dashed' : 'stroke'
}

/**
 * The value that is written. When reading, choiceOf takes any stroke style other than zero or
 * empty for dashed.
 */
const DASHED = 2

/** How the area of a link is marked on the page. What shows has a line. */
export function useLinkLook() {
  const { change } = usePropertySource()
  const linkStyle = useProperty('link', 'linkStyle')?.value
  const strokeStyle = useProperty('link', 'strokeStyle')?.value
  const width = useProperty('link', 'strokeWidth')?.value
  function choose(choice: Choice) {
    const { linkStyle: style, isDashed } = LINK_LOOKS[choice]
    // Links that differ keep their widths, but for those that show nothing yet.
    const strokeWidth = choice === 'none' ? 0 : isMixed(width) ? undefined : width || 1
    // The stroke style is written for every choice, so going from a dashed frame to an underline
    // clears the dashes.
    const edits: EditedProperties = { linkStyle: style, strokeStyle: isDashed ? DASHED : 0 }
    // All parts go into one change, so style and width can't get out of step. An undefined width
    // is left out of the edits altogether.
    change('link', strokeWidth === undefined ? edits : { ...edits, strokeWidth }, true)
  }
  return { look: choiceOf(linkStyle, strokeStyle), choose }
}

export const LinkLookPicture = ({ look }: { readonly look: Choice }) => (
  <svg aria-hidden viewBox="0 0 16 16" width={16} fill="none" stroke="currentColor" strokeWidth={1.5}>
    {LINK_LOOKS[look].picture}
  </svg>
)

function LinkStylePicker() {
  const color = useProperty('link', 'stroke')?.value
  // With mixed links look is undefined, and no button is shown as chosen.
  const { look, choose } = useLinkLook()
  const label = translate('canvas.toolProp.style')
  return (
    <Field label={label}>
      <PropertyGroup.Root aria-label={label} value={look ?? ''} onValueChange={(choice) => choose(choice as Choice)}>
        {Object.entries(LINK_LOOKS).map(([choice, { name }]) => (
          <PropertyGroup.Item
            key={choice}
            value={choice}
            tint={color}
            aria-label={name}
            title={name}
            className="size-8"
          >
            <LinkLookPicture look={choice as Choice} />
          </PropertyGroup.Item>
        ))}
      </PropertyGroup.Root>
    </Field>
  )
}

/**
 * The thickness control gets 1 to 4 as its scale and 1 to 5 as its options. The last entry matches
 * its max, so change them together.
 */
const WIDTHS = [1, 2, 3, 4, 5]

export function HyperlinkPanel() {
  const linkStyle = useProperty('link', 'linkStyle')?.value
  // Also lowers the minimum thickness to 0, because choosing 'none' stores a width of 0, which
  // lies below the usual 0.5.
  const isPlain = !linkStyle
  return (
    <>
      <LinkStylePicker />
      <div className="relative">
        {/* Keeps its room */}
        <div className={cx('flex flex-col gap-3', isPlain && 'invisible')}>
          <ColorControl group="link" />
          <OpacityControl group="link" />
          <ThicknessControl
            group="link"
            min={isPlain ? 0 : 0.5}
            max={5}
            inputMax={5}
            step={1}
            scale={WIDTHS.slice(0, -1)}
            options={WIDTHS}
          />
        </div>
        {isPlain && (
          <div className="absolute inset-0 flex flex-col items-center justify-center text-center">
            <b className="text-sm">{translate('canvas.toolProperty.hyperlink.style.none.title')}</b>
            <span className="text-xs text-fore-200">
              {translate('canvas.toolProperty.hyperlink.style.none.description')}
            </span>
          </div>
        )}
      </div>
    </>
  )
}
