import * as pdfjs from 'pdfjs-dist'
import pdfjsWorkerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url'

// For tests in the browser: what another viewer makes of a file.

pdfjs.GlobalWorkerOptions.workerSrc = pdfjsWorkerUrl
/** One for all files: it takes longer to start than most of them to be read. */
let worker: pdfjs.PDFWorker | undefined

export interface ShownPage {
  readonly width: number
  readonly height: number
  readonly text: string
  readonly annotationCount: number
  /** From the upper left corner, a pixel a point: "#rrggbb". */
  colorAt(x: number, y: number): string
}

export async function showElsewhere(file: Blob): Promise<{ pages: ShownPage[]; outline: string[] }> {
  worker ??= new pdfjs.PDFWorker()
  const document = await pdfjs.getDocument({ data: await file.arrayBuffer(), worker, verbosity: 0 }).promise
  const pages: ShownPage[] = []
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number)
    const viewport = page.getViewport({ scale: 1 })
    const { width, height } = viewport
    const canvas = window.document.createElement('canvas')
    Object.assign(canvas, { width, height })
    await page.render({ canvas, viewport }).promise
    const context = canvas.getContext('2d')
    const { items } = await page.getTextContent()
    pages.push({
      width,
      height,
      text: items.map((item) => ('str' in item ? item.str : '')).join(''),
      annotationCount: (await page.getAnnotations()).length,
      colorAt(x, y) {
        const [r = 0, g = 0, b = 0] = context?.getImageData(x, y, 1, 1).data ?? []
        return `#${[r, g, b].map((part) => part.toString(16).padStart(2, '0')).join('')}`
      },
    })
  }
  const outline = ((await document.getOutline()) ?? []).map(({ title }) => title)
  await document.destroy()
  return { pages, outline }
}
