import { createContext, type ReactNode, use } from 'react'
import { UnexpectedError } from '@/core/errors'
import type { ToolFile } from '../tool-files'

export interface ToolFrame {
  /** In a dialog of the application */
  readonly isModal: boolean
  /** In a frame of another site */
  readonly isExternal: boolean
  /** Stand over the upper corners */
  readonly headLeft?: ReactNode
  readonly headRight?: ReactNode
}

/** The tool that runs, its files, and what the page around it can do */
export interface RunningTool extends ToolFrame {
  readonly name: string
  readonly inputFiles: readonly ToolFile[]
  readonly outputFiles: readonly ToolFile[]
  /** All that was set for files that aren't done, by tool and user: whoever leaves them and comes back goes on there. */
  readonly keptValues: Map<string, object>
  /** The one whose results this one goes on with */
  readonly previousTool: string | undefined
  readonly addFiles: (files: readonly File[]) => void
  readonly removeFiles: (files: readonly ToolFile[]) => void
  /** With the pages of the builder that have done their service then */
  readonly setOutputFiles: (files: readonly ToolFile[], usedPages?: readonly string[]) => void
  /** Back to the inputs, or to the tool before */
  readonly goBack: () => void
  readonly startOver: () => void
  readonly continueWith: (tool: string) => void
  readonly changeTool: (tool: string) => void
  /** The user has the results, and may still want to change something; with `false`, they didn't come after all. */
  readonly onTaken: (isTaken?: boolean) => void
  /** The results have been opened in the application. */
  readonly onOpened: () => void
  /** Takes out a file that can't be shown. */
  readonly onFileError: (file: ToolFile, error: unknown) => void
}

export const ToolContext = createContext<RunningTool | undefined>(undefined)

export function useTool(): RunningTool {
  const tool = use(ToolContext)
  UnexpectedError.assert(tool, 'Pieces of a PDF tool stand inside its page')
  return tool
}
