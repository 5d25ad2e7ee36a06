import { driveAddresses } from '@/core/platform/drive-addresses'
import { getPdfConfig } from '@/core/platform/environment'
import { isPlainObject } from '@/core/values/records'

export interface HandedFiles {
  readonly userId: string
  readonly files: readonly { readonly id: string; readonly driveId?: string }[]
}

/** Items are named by their addresses: only those of the vendor's own service may get the user's token. */
function readItem(address: unknown): HandedFiles['files'][number] | undefined {
  const service = `${driveAddresses(getPdfConfig(), 'onedrive').files}/`
  if (typeof address !== 'string' || !address.startsWith(service)) return undefined
  const [, driveId = '', id = ''] = /drives\/([^/?]+)\/items\/([^/?]+)/.exec(address) ?? []
  return id ? { id: decodeURIComponent(id), driveId: decodeURIComponent(driveId) } : undefined
}

/** The files that a drive's "open with" names; nothing when it names none that may be fetched */
export function readHandedFiles(state: string): HandedFiles | null {
  try {
    const given: unknown = JSON.parse(state)
    if (!isPlainObject(given) || typeof given.userId !== 'string') return null
    const { ids, items, userId } = given
    const files = Array.isArray(ids)
      ? ids.filter((id) => typeof id === 'string').map((id) => ({ id }))
      : Array.isArray(items)
        ? items.flatMap((item) => readItem(item) ?? [])
        : []
    return files.length > 0 ? { userId, files } : null
  } catch {
    return null
  }
}
