import type { ReactNode } from 'react'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { findPdfTool, ToolIcon } from '../catalogue'
import { useTool } from '../tool-page/tool-context'

interface ToolButtonProps {
  readonly name: string
  /** It leads on from here. */
  readonly hasArrow?: boolean
  readonly onClick: (name: string) => void
}

/** Opens a tool. */
export function ToolButton({ name, hasArrow = false, onClick }: ToolButtonProps) {
  const tool = findPdfTool(name)
  if (!tool) return null
  return (
    <Button
      size={null}
      className="min-h-10 w-full gap-1.5 rounded-md border-fore-500 bg-back-100 px-2 text-left text-sm whitespace-normal hover:bg-back-200 pointer-coarse:min-h-11"
      onClick={() => onClick(name)}
    >
      <span className="flex size-7 shrink-0 items-center justify-center text-fore-200">
        <ToolIcon icon={tool.icon} />
      </span>
      <span className="min-w-0 flex-1">{tool.title}</span>
      {hasArrow && <QlIcon icon={ICON_DEFINITIONS.chevronRight} width={7} className="shrink-0 text-fore-300" />}
    </Button>
  )
}

/** Other tools that can go on with the results */
export function ContinueWith({ tools }: { readonly tools: readonly string[] }) {
  const { continueWith } = useTool()
  if (tools.length === 0) return null
  return (
    <section className="w-full">
      <h2 className="mb-2 text-sm font-semibold">Continue to</h2>
      <div className="grid gap-2 sm:grid-cols-2">
        {tools.map((name) => (
          <ToolButton key={name} name={name} hasArrow onClick={continueWith} />
        ))}
      </div>
    </section>
  )
}

interface QuietButtonProps {
  readonly icon?: IconDefinition
  readonly disabled?: boolean
  readonly onClick: () => unknown
  readonly children: ReactNode
}

export const QuietButton = ({ icon, children, ...rest }: QuietButtonProps) => (
  <Button
    size={null}
    className="min-h-8 gap-2 rounded-md px-2.5 text-sm text-fore-200 pointer-coarse:min-h-11"
    {...rest}
  >
    {icon && <QlIcon icon={icon} width={14} />}
    {children}
  </Button>
)

const ROW = 'flex w-full flex-wrap items-center justify-center gap-2 has-[>:nth-child(2)]:justify-between'

interface StartOverProps {
  readonly disabled?: boolean
  /** Comes before the files go. */
  readonly onStartOver?: (() => void) | undefined
}

function StartOver({ disabled = false, onStartOver }: StartOverProps) {
  const { startOver } = useTool()
  const start = () => {
    onStartOver?.()
    startOver()
  }
  return (
    <QuietButton icon={ICON_DEFINITIONS.reset} disabled={disabled} onClick={start}>
      Start over
    </QuietButton>
  )
}

/** Below the settings of a tool: to the tool before, or all from the beginning */
export function StartNavigation({
  isProcessing,
  onStartOver,
}: Pick<StartOverProps, 'onStartOver'> & { readonly isProcessing: boolean }) {
  const { name, previousTool, inputFiles, goBack } = useTool()
  if (inputFiles.length === 0) return null
  return (
    <div className={ROW}>
      {previousTool && previousTool !== name && (
        <QuietButton icon={ICON_DEFINITIONS.arrowLeft} disabled={isProcessing} onClick={goBack}>
          Back to {findPdfTool(previousTool)?.title}
        </QuietButton>
      )}
      <StartOver disabled={isProcessing} onStartOver={onStartOver} />
    </div>
  )
}

/** Below the results */
export function ResultNavigation({
  hasBack = true,
  onStartOver,
}: Pick<StartOverProps, 'onStartOver'> & { readonly hasBack?: boolean }) {
  const { goBack } = useTool()
  return (
    <div className={ROW}>
      {hasBack && (
        <QuietButton icon={ICON_DEFINITIONS.arrowLeft} onClick={goBack}>
          Back to edit
        </QuietButton>
      )}
      <StartOver onStartOver={onStartOver} />
    </div>
  )
}
