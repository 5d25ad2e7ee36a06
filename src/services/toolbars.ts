import { favoriteToolbarPath, favoriteToolbarsPath, favoriteToolbarToolsPath } from './endpoints'
import { httpDelete, httpGet, httpPostBodyOnly, httpPut } from './http-client'

/** A toolbar as the server keeps it, with its tools in their own form */
export interface ServerToolbar<Tool = unknown> {
  readonly id: string
  readonly name: string
  readonly icon: string
  readonly tools: readonly Tool[]
  /** Names the tools as they are stored: who sends others says from which they were made. */
  readonly eTag?: string | undefined
}

interface ToolbarsAnswer {
  readonly toolbars?: readonly ServerToolbar[] | null
}

/** The toolbars of the signed-in user's own */
export const toolbarsService = {
  list: httpGet<ToolbarsAnswer | null>(favoriteToolbarsPath),
  get: httpGet<ToolbarsAnswer | null>(favoriteToolbarPath),
  create: httpPostBodyOnly<ToolbarsAnswer | null, ServerToolbar>(favoriteToolbarsPath),
  update: httpPut<ToolbarsAnswer | null, Partial<Pick<ServerToolbar, 'name' | 'icon'>>>(favoriteToolbarPath),
  /** All its tools, in their order */
  updateTools: httpPut<ToolbarsAnswer | null, readonly unknown[]>(favoriteToolbarToolsPath),
  delete: httpDelete(favoriteToolbarPath),
}
