import type { PagePoint } from '@/core/geometry/points'
import { Listeners } from '@/core/messaging/listeners'

/** A picture that the image tool is to put on a page: at the point, else in the middle of the page in view. */
export interface PictureToPlace {
  readonly file: File
  readonly at?: { readonly pageIndex: number; readonly point: PagePoint | null } | undefined
}

// Beside the store, for that is mirrored to other windows, where a file arrives empty.
let waiting: PictureToPlace | undefined
const listeners = new Listeners()

export const onPictureToPlace = listeners.add

export function handOverPicture(picture: PictureToPlace): void {
  waiting = picture
  listeners.trigger()
}

/** Gives it once, to the first page that it is for. */
export function takePicture(isForMe: (picture: PictureToPlace) => boolean): PictureToPlace | undefined {
  if (!waiting || !isForMe(waiting)) return undefined
  const picture = waiting
  waiting = undefined
  return picture
}
