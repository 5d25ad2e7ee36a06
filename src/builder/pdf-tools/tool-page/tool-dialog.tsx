import { useState } from 'react'
import { getHistory } from '@/core/navigation/browser-history'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Dialog } from '@/ui/kit/dialog/dialog'
import type { ShownDialogProps } from '@/ui/kit/dialog/shown-dialog'
import { cx } from '@/ui/style/class-names'
import { PDF_TOOL_SECTIONS } from '../catalogue'
import { QuietButton, ToolButton } from '../follow-ups/tool-buttons'
import { PdfToolPage } from './tool-page'

interface SectionProps {
  readonly section: (typeof PDF_TOOL_SECTIONS)[keyof typeof PDF_TOOL_SECTIONS]
  readonly onChoose: (tool: string) => void
}

function Section({ section: { title, tools }, onChoose }: SectionProps) {
  return (
    <section>
      <h3 className="mb-2 text-xs font-semibold text-fore-200">{title}</h3>
      <div className="flex flex-col gap-2">
        {tools.map((name) => (
          <ToolButton key={name} name={name} onClick={onChoose} />
        ))}
      </div>
    </section>
  )
}

const { build, edit, compress, fromDocument, toDocument, toImage, fromImage } = PDF_TOOL_SECTIONS

const ToolPicker = ({ onChoose }: Pick<SectionProps, 'onChoose'>) => (
  <div className="grid gap-6 sm:grid-cols-2 md:grid-cols-3">
    <Section section={build} onChoose={onChoose} />
    <Section section={fromDocument} onChoose={onChoose} />
    <Section section={fromImage} onChoose={onChoose} />
    <div className="flex flex-col gap-6">
      <Section section={edit} onChoose={onChoose} />
      <Section section={compress} onChoose={onChoose} />
    </div>
    <Section section={toDocument} onChoose={onChoose} />
    <Section section={toImage} onChoose={onChoose} />
  </div>
)

interface ToolDialogProps extends ShownDialogProps {
  /** The one to begin with; else the user chooses. */
  readonly tool?: string | undefined
}

/** All PDF tools to choose from, and the chosen one at work */
export function ToolDialog({ open, onClose, tool: firstTool }: ToolDialogProps) {
  const [tool, setTool] = useState(firstTool)
  const { mayLeave } = getHistory()
  return (
    <Dialog.Root open={open} onOpenChange={(isOpen) => !isOpen && mayLeave() && onClose()}>
      <Dialog.Content
        focusTrap={false}
        aria-describedby={undefined}
        className={cx(
          'max-md:h-full max-md:max-h-none max-md:w-full max-md:max-w-none max-md:rounded-none',
          'md:h-[min(95dvh,780px)] md:max-h-none md:w-[min(95vw,1080px)] md:max-w-none',
          tool ? 'overflow-hidden' : 'p-6 md:p-8',
        )}
      >
        {tool ? (
          <>
            <Dialog.Title className="sr-only">PDF tools</Dialog.Title>
            <PdfToolPage
              name={tool}
              isModal
              onClose={onClose}
              onToolChange={setTool}
              headLeft={
                <QuietButton icon={ICON_DEFINITIONS.arrowLeft} onClick={() => mayLeave() && setTool(undefined)}>
                  Back
                </QuietButton>
              }
              headRight={<Dialog.Close />}
            />
          </>
        ) : (
          <div className="m-auto w-full max-w-[760px]">
            <Dialog.Close className="absolute top-3 right-3" />
            <Dialog.Title className="pr-8">Make use of our PDF tools and streamline your workflow</Dialog.Title>
            <p className="mt-1 mb-6 text-sm text-fore-200">Select from the following tools to get started</p>
            <ToolPicker onChoose={setTool} />
          </div>
        )}
      </Dialog.Content>
    </Dialog.Root>
  )
}
