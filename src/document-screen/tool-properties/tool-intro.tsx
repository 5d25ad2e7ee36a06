/*
 * Shows short illustrated explanations for a few tools. ToolIntro looks the tool's name up in
 * INTROS and renders one block for each step: the step's picture inside a Sheet, then its
 * translated title and, if there is one, its description. Pictures are SVG fragments in Sheet's
 * coordinates, so they only work as its children. A name without an entry renders nothing.
 */
import type { ReactNode } from 'react'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { type MessageKey, translate } from '@/ui/messages/lookup'

/** A sheet with a few lines of text, and on it what the tool does */
function Sheet({ children }: { readonly children: ReactNode }) {
  // With this viewBox and width, one unit is one pixel until max-w-full shrinks the drawing. SVG
  // paints in document order, so the children have to come last: placed earlier, they would be
  // covered by the white page, which spans x 35 to 155 and y 8 to 110.
  return (
    <svg aria-hidden viewBox="0 0 190 110" width={190} className="max-w-full">
      <rect x="35" y="8" width="120" height="102" rx="4" className="fill-white stroke-fore-400" />
      <path
        d="M48 26h60M48 38h92M48 50h80M48 62h88M48 74h52M48 86h92M48 98h70"
        strokeWidth="4"
        strokeLinecap="round"
        className="stroke-[#dfe2e8]"
      />
      {children}
    </svg>
  )
}

interface MarkProps {
  readonly icon: IconDefinition
  readonly x: number
  readonly y: number
  readonly size?: number
}

function Mark({ icon, x, y, size = 26 }: MarkProps) {
  // The nested svg has its own viewBox, so an icon of whatever native size is scaled to fit. x, y
  // and size are in Sheet's units, not the icon's.
  return (
    <svg x={x} y={y} width={size} height={size} viewBox={icon.viewBox} fillRule="evenodd" className="fill-ink-400">
      <title>{icon.name}</title>
      <path d={icon.path} />
    </svg>
  )
}

/**
 * Spans x 62 to 126 and y 32 to 72, so its centre is (94, 52). The paste mark of size 24 at (82,
 * 40) has the same centre; whoever moves one must move the other.
 */
const FRAME = (
  <rect
    x="62"
    y="32"
    width="64"
    height="40"
    strokeDasharray="5 3"
    strokeWidth="2"
    className="fill-ink-400/15 stroke-ink-400"
  />
)

interface Step {
  readonly picture: ReactNode
  /**
   * Also the React key of the step, so no two steps of one tool may share a title.
   */
  readonly title: MessageKey
  /**
   * Without it, the step shows its title alone, as for the pin.
   */
  readonly description?: MessageKey
}

/** For tools that have nothing to set, but want a word of explanation */
const INTROS: ReadonlyMap<string, readonly Step[]> = new Map<string, readonly Step[]>([
  [
    'pin',
    [
      {
        picture: <Mark icon={ICON_DEFINITIONS.commentPin} x={98} y={34} size={34} />,
        title: 'canvas.toolIntro.commentPin.one.title',
      },
    ],
  ],
  [
    'bookmark',
    [
      {
        picture: <Mark icon={ICON_DEFINITIONS.bookmark} x={110} y={20} />,
        title: 'canvas.toolIntro.bookmark.one.title',
        description: 'canvas.toolIntro.bookmark.one.description',
      },
      {
        picture: (
          <>
            <rect x="6" y="20" width="58" height="70" rx="4" className="fill-white stroke-ink-400" strokeWidth="1.5" />
            <Mark icon={ICON_DEFINITIONS.bookmark} x={12} y={28} size={10} />
            <Mark icon={ICON_DEFINITIONS.bookmark} x={12} y={46} size={10} />
            <path d="M28 33h28M28 51h22M28 69h26" strokeWidth="4" strokeLinecap="round" className="stroke-fore-400" />
          </>
        ),
        title: 'canvas.toolIntro.bookmark.two.title',
        description: 'canvas.toolIntro.bookmark.two.description',
      },
    ],
  ],
  [
    'image',
    [
      {
        picture: <Mark icon={ICON_DEFINITIONS.image} x={78} y={34} size={40} />,
        title: 'canvas.toolIntro.image.title',
        description: 'canvas.toolIntro.image.description.android',
      },
    ],
  ],
  [
    'snapshot',
    [
      {
        picture: FRAME,
        title: 'canvas.toolIntro.snapshot.one.title',
        description: 'canvas.toolIntro.snapshot.one.description',
      },
      {
        picture: (
          <>
            {FRAME}
            <Mark icon={ICON_DEFINITIONS.paste} x={82} y={40} size={24} />
          </>
        ),
        title: 'canvas.toolIntro.snapshot.two.title',
        description: 'canvas.toolIntro.snapshot.two.description',
      },
    ],
  ],
])

export function ToolIntro({ toolName }: { readonly toolName: string }) {
  const steps = INTROS.get(toolName)
  if (!steps) return null
  return (
    <div className="flex flex-auto flex-col justify-center divide-y divide-fore-500 py-2 text-center">
      {steps.map(({ picture, title, description }) => (
        <div key={title} className="flex flex-col items-center gap-1 px-4 py-4">
          <Sheet>{picture}</Sheet>
          <p className="mt-1 text-sm font-semibold text-ink-400 dark:text-ink-200">{translate(title)}</p>
          {description && <p className="text-xs text-fore-200">{translate(description)}</p>}
        </div>
      ))}
    </div>
  )
}
