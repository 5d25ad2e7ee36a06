import { favoriteToolbarPath, favoriteToolbarsPath, favoriteToolbarToolsPath } from './endpoints'
import { httpDelete, httpGet, httpPostBodyOnly, httpPut } from './http-client'

/** A toolbar as the server keeps it, with its tools in their own form */
export interface ServerToolbar<Tool = unknown> {
  readonly id: string
  readonly name: string
  readonly icon: string
  readonly tools: readonly Tool[]
}

/** The toolbars of the signed-in user's own */
export const toolbarsService = {
  list: httpGet<{ readonly toolbars?: readonly ServerToolbar[] | null } | null>(favoriteToolbarsPath),
  create: httpPostBodyOnly<unknown, ServerToolbar>(favoriteToolbarsPath),
  update: httpPut<unknown, Partial<Pick<ServerToolbar, 'name' | 'icon'>>>(favoriteToolbarPath),
  /** All its tools, in their order */
  updateTools: httpPut<unknown, readonly unknown[]>(favoriteToolbarToolsPath),
  delete: httpDelete(favoriteToolbarPath),
}
