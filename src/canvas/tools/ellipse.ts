import { ellipsePath } from '@/core/geometry/path-commands'
import { snapDragPath } from './lines'

export const drawEllipse = snapDragPath((a, b) => ellipsePath(a, b), { square: true })
