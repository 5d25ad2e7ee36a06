/*
 * Collects the names of picked files and shows the latest one in a dashed box whose border follows
 * the drag state. The number of names, repeated ones included, drives both progress displays; the
 * files' contents aren't read here.
 */
import { useState } from 'react'
import { View } from '@/ui/kit/view'
import { ClassicProgressBar, ClassicProgressPie } from '@/ui/older-kits/classic-progress'
import { InputType } from '@/ui/older-kits/input/input-type'

/**
 * Keyed by the drag states that the file input reports; null falls back to the neutral border.
 */
const EDGES = { ok: 'border-success', ko: 'border-danger' }

/** A place for PDF and PNG files, by click or drop; each one fills the bar and the pie further. */
export function FileArea() {
  const [files, setFiles] = useState<readonly string[]>([])
  const [dragging, setDragging] = useState<'ok' | 'ko' | null>(null)
  // Four files make it full: 3 give 0.75, and 5 would give 1.25 but are held at 1. Reaching
  // exactly 1 also turns on the bar's success look.
  const share = Math.min(1, files.length / 4)
  return (
    <>
      <View
        style={[
          'relative flex-center border rounded-md border-dashed text-sm text-shade-5 p-5',
          { width: 280, minHeight: 64 },
          dragging ? EDGES[dragging] : 'border-shade-3',
        ]}
      >
        {files.at(-1) ?? 'Drop a PDF or PNG file here'}
        <InputType.File
          accept={['pdf', '.png']}
          multiple
          inputProps={{ 'aria-label': 'PDF or PNG file' }}
          onDragging={setDragging}
          onPick={(picked) => setFiles([...files, ...picked.map(({ name }) => name)])}
        />
      </View>
      <ClassicProgressBar value={share} success={share === 1} thin className="w-40" />
      <ClassicProgressPie value={share} width={24} strokeWidth={2} stroke="#219de3" color="#219de3" />
    </>
  )
}
