import { type KeyboardEvent, useEffect, useRef } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { DragAndDrop } from '@/ui/kit/drag/drag-and-drop'
import { Slider } from '@/ui/kit/slider'
import { CROP_SIZE, type Crop, cropSide, MAX_ZOOM, moveCrop, zoomCrop } from './picture-crop'

export function drawCrop(canvas: HTMLCanvasElement, picture: HTMLImageElement, { x, y, zoom }: Crop): void {
  const side = cropSide(picture, zoom)
  const context = canvas.getContext('2d')
  context?.clearRect(0, 0, canvas.width, canvas.height)
  context?.drawImage(picture, x - side / 2, y - side / 2, side, side, 0, 0, canvas.width, canvas.height)
}

const STEP = 10
const MOVES: Readonly<Record<string, { x: number; y: number }>> = {
  ArrowLeft: { x: -STEP, y: 0 },
  ArrowRight: { x: STEP, y: 0 },
  ArrowUp: { x: 0, y: -STEP },
  ArrowDown: { x: 0, y: STEP },
}
const ZOOMS: Readonly<Record<string, number>> = { '+': 1, '-': -1 }

interface PictureFrameProps {
  readonly picture: HTMLImageElement
  readonly crop: Crop
  readonly onChange: (change: (crop: Crop) => Crop) => void
}

/** The picture under a round frame: it is moved by hand or by arrow keys, and grows with the slider. */
export function PictureFrame({ picture, crop, onChange }: PictureFrameProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    if (canvas.current) drawCrop(canvas.current, picture, crop)
  }, [picture, crop])
  const zoomTo = (zoom: number) => onChange((current) => zoomCrop(picture, current, zoom))
  const handleKey = (event: KeyboardEvent) => {
    const move = MOVES[event.key]
    const zoom = ZOOMS[event.key]
    if (!move && !zoom) return
    event.preventDefault()
    if (move) onChange((current) => moveCrop(picture, current, move))
    else zoomTo(crop.zoom + (zoom ?? 0))
  }
  return (
    <div className="flex flex-col items-center gap-4">
      <DragAndDrop
        tabIndex={0}
        role="application"
        aria-label="Picture. Arrow keys move it, plus and minus change its size."
        className="overflow-hidden rounded-full border border-fore-400"
        onMove={(_moved, step) => onChange((current) => moveCrop(picture, current, step))}
        onKeyDown={handleKey}
      >
        {/* Twice as fine, for screens that show it so */}
        <canvas
          ref={canvas}
          width={2 * CROP_SIZE}
          height={2 * CROP_SIZE}
          style={{ width: CROP_SIZE, height: CROP_SIZE }}
        />
      </DragAndDrop>
      <div className="flex items-center gap-1">
        <IconButton
          label="Smaller"
          icon={ICON_DEFINITIONS.minus}
          whyNot={crop.zoom <= 0 ? 'The whole picture is shown' : undefined}
          onClick={() => zoomTo(crop.zoom - 1)}
        />
        <Slider label="Size" className="w-[138px]" min={0} max={MAX_ZOOM} value={crop.zoom} onChange={zoomTo} />
        <IconButton
          label="Larger"
          icon={ICON_DEFINITIONS.plus}
          whyNot={crop.zoom >= MAX_ZOOM ? 'It can’t be larger' : undefined}
          onClick={() => zoomTo(crop.zoom + 1)}
        />
      </div>
    </div>
  )
}
