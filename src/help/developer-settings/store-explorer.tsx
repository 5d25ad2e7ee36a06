import { useMemo, useState } from 'react'
import { getState } from '@/core/store/access'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { measureEntries } from './stored-sizes'

const inKb = (bytes: number) => `${(bytes / 1024).toFixed(2)}kb`

const readAt = (path: readonly string[]) =>
  path.reduce<unknown>((node, key) => (node as Record<string, unknown> | undefined)?.[key], getState())

/** How large each part of the state is, as it was when the path was chosen */
export function StoreExplorer() {
  const [path, setPath] = useState<readonly string[]>([])
  const entries = useMemo(() => measureEntries(readAt(path)), [path])
  const total = entries.reduce((sum, { size }) => sum + size, 0)
  return (
    <div className="h-[400px] overflow-auto rounded-md border border-fore-500 text-xs">
      <div className="sticky top-0 bg-back-200 p-2">
        <div className="flex flex-wrap items-center gap-1">
          <IconButton
            label="Back"
            icon={ICON_DEFINITIONS.arrowLeft}
            whyNot={path.length === 0 ? 'This is the whole state' : undefined}
            onClick={() => setPath(path.slice(0, -1))}
          />
          <b>Store</b>
          {path.map((key, index) => (
            <Button
              key={path.slice(0, index + 1).join('.')}
              size="xs"
              onClick={() => setPath(path.slice(0, index + 1))}
            >
              {key}
            </Button>
          ))}
        </div>
        {entries.length > 0 && (
          <p className="flex flex-wrap gap-x-3 text-fore-200">
            <b>Total {inKb(total)}</b>
            <span>({entries.length} keys)</span>
            <span>Largest {inKb(entries[0]?.size ?? 0)}</span>
            <span>Smallest {inKb(entries.at(-1)?.size ?? 0)}</span>
            <span>Average {inKb(total / entries.length)}</span>
          </p>
        )}
      </div>
      {entries.map(({ key, size, preview }, index) => (
        <Button
          key={key}
          size={null}
          className="w-full gap-3 rounded-none border-fore-500 border-t px-2 py-1.5 text-left font-normal"
          onClick={() => setPath([...path, key])}
        >
          <b className="w-48 shrink-0 truncate">
            {index} - {key}
          </b>
          <span className="w-20 shrink-0 text-right">{inKb(size)}</span>
          <span className="min-w-0 flex-1 truncate text-fore-200">{preview}</span>
        </Button>
      ))}
      {entries.length === 0 && <p className="p-3">No data found at this path.</p>}
    </div>
  )
}
