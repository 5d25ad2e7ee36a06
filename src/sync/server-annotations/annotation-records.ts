import { parseAnnotation } from '@/annotations/parse-record'
import type { AnnotationRecord } from '@/annotations/records'
import { UnexpectedError } from '@/core/errors'
import type { ReadOptions, WriteOptions } from './conversion-options'
import type { CommandType } from './layer-ids'
import { fromPdfApiAnnotation, type PdfApiAnnotation, toPdfApiAnnotation } from './pdf-annotations'
import { fromProjectsApiAnnotation, type ProjectsApiAnnotation, toProjectsApiAnnotation } from './projects-annotations'

// The server keeps markups in two dialects. Documents speak "pdf"; "projects" has to be asked for.

interface ApiAnnotations {
  pdf: PdfApiAnnotation
  projects: ProjectsApiAnnotation
}

type Format = keyof ApiAnnotations

export function toApiAnnotation<F extends Format = 'pdf'>(
  annotation: AnnotationRecord,
  options: WriteOptions & { readonly format?: F } = {},
  commandType: CommandType = 'add',
): ApiAnnotations[F] {
  const { format, ...rest } = options
  const api =
    format === 'projects'
      ? toProjectsApiAnnotation(annotation, rest)
      : toPdfApiAnnotation(annotation, rest, commandType)
  return api as ApiAnnotations[F]
}

export function fromApiAnnotation<F extends Format = 'pdf'>(
  api: ApiAnnotations[F],
  options: ReadOptions & { readonly format?: F } = {},
): AnnotationRecord {
  const { format, ...rest } = options
  const draft =
    format === 'projects'
      ? fromProjectsApiAnnotation(api as ProjectsApiAnnotation, rest)
      : fromPdfApiAnnotation(api as PdfApiAnnotation, rest)
  const annotation = parseAnnotation(draft)
  if (!annotation) throw new UnexpectedError('Damaged annotation').withData({ apiAnnotation: api })
  return annotation
}
