import type { ReactNode } from 'react'

function isElementOrPortal(value: object): boolean {
  const has = (...keys: string[]) => keys.every((key) => key in value)
  return has('key') && (has('props', 'type') || has('children', 'containerInfo'))
}

/** Tells what a screen can draw from a plain object that would break it. */
function isRenderableNode(value: unknown): boolean {
  if (value === null || value === undefined) return true
  return typeof value === 'object' ? isElementOrPortal(value) : ['string', 'number', 'boolean'].includes(typeof value)
}

export function isRenderable(value: unknown): value is ReactNode {
  return isRenderableNode(value) || (Array.isArray(value) && value.every(isRenderable))
}
