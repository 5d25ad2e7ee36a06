export type CommandType = 'add' | 'update' | 'del'

/** The server takes a new markup without a layer for one on "general"; an update has to say it. */
export function apiLayerId(layerId: string | null | undefined, commandType: CommandType): string | undefined {
  if (layerId && layerId !== 'general') return layerId
  return commandType === 'update' ? 'general' : undefined
}
