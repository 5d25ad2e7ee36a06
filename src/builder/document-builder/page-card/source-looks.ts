import type { SOURCE_COLORS } from '@/documents/operations/imported-pages'

interface SourceLook {
  readonly badge: string
  readonly dot: string
}

/** How the pages of one file are told from those of the next */
export const SOURCE_LOOKS: { readonly [Color in (typeof SOURCE_COLORS)[number]]: SourceLook } = {
  lavender: {
    badge: 'bg-lavender-100 text-lavender-700 dark:bg-lavender-700 dark:text-lavender-50',
    dot: 'bg-lavender-400',
  },
  aqua: { badge: 'bg-aqua-100 text-aqua-700 dark:bg-aqua-700 dark:text-aqua-50', dot: 'bg-aqua-400' },
  orange: { badge: 'bg-orange-100 text-orange-700 dark:bg-orange-700 dark:text-orange-50', dot: 'bg-orange-400' },
  lime: { badge: 'bg-lime-100 text-lime-700 dark:bg-lime-700 dark:text-lime-50', dot: 'bg-lime-400' },
  carmine: { badge: 'bg-carmine-100 text-carmine-700 dark:bg-carmine-700 dark:text-carmine-50', dot: 'bg-carmine-400' },
  yellow: { badge: 'bg-yellow-100 text-yellow-700 dark:bg-yellow-700 dark:text-yellow-50', dot: 'bg-yellow-400' },
}
