import { useOpeningFile } from '@/document-actions/open-file'
import { ProgressBarSkeleton } from '@/ui/kit/progress'

/** Covers the screen from the moment a file was picked until its first page is there. */
export function OpeningFile() {
  const file = useOpeningFile()
  if (!file) return null
  return (
    <div
      role="status"
      className="dark animate-in fade-in-0 fixed inset-0 z-[8000] flex flex-col items-center justify-center gap-4 bg-desk p-6 text-fore-100"
    >
      <p className="max-w-full truncate text-lg">Opening “{file.name}”</p>
      <ProgressBarSkeleton className="w-60 max-w-full" />
    </div>
  )
}
