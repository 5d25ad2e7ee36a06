import type { PageTemplateName } from '@/annotations/page-backgrounds'

/** In the order in which the pickers show them. */
export const PAGE_TEMPLATE_CATEGORIES = ['noteTaking', 'gridsAndGraphs', 'music'] as const

export type PageTemplateCategory = (typeof PAGE_TEMPLATE_CATEGORIES)[number]

interface TemplateSection {
  readonly name: PageTemplateCategory
  readonly items: readonly PageTemplateName[]
}

export const PAGE_TEMPLATES: Readonly<Record<PageTemplateCategory, TemplateSection>> = {
  noteTaking: {
    name: 'noteTaking',
    items: ['Blank', 'Notebook', 'GreggRuled', 'PitmanRuled', 'CornellNote'],
  },
  gridsAndGraphs: {
    name: 'gridsAndGraphs',
    items: [
      'EngineeringGrid',
      'GraphQuarterInch',
      'GraphEighthInch',
      'GraphOneCm',
      'GraphHalfCm',
      'GraphOneMm',
      'DottedOneCm',
      'DottedFiveMm',
      'IsometricGridHalfInch',
      'IsometricGridOneCm',
      'IsometricDottedTwoCm',
      'HexagonalGridOneInch',
      'HexagonalGridHalfInch',
      'HexagonalGridQuarterInch',
      'HexagonalGridEighthInch',
    ],
  },
  music: { name: 'music', items: ['BlankStave', 'SixLineTab', 'DoubleStave'] },
}

export const isStandardTemplate = (name: string | null | undefined): name is PageTemplateName =>
  Object.values(PAGE_TEMPLATES).some(({ items }) => (items as readonly unknown[]).includes(name))
