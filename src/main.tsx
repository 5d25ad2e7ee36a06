import './ui/style/global.css'
import { lazy, Suspense } from 'react'
import { createRoot } from 'react-dom/client'
import { ShowcaseGate } from '@/dev/showcase/showcase-gate'

const ViewerPage = lazy(() => import('@/dev/viewer/viewer-page'))

const PAGES = {
  '/showcase': <ShowcaseGate />,
  '/dev/viewer': (
    <Suspense>
      <ViewerPage />
    </Suspense>
  ),
}

const { pathname } = window.location
const page = Object.entries(PAGES).find(([path]) => pathname.startsWith(path))

const root = document.getElementById('root')
if (root) createRoot(root).render(page ? page[1] : <main>Quillory PDF</main>)
