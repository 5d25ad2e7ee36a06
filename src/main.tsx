import './ui/style/global.css'
import { createRoot } from 'react-dom/client'

const root = document.getElementById('root')
const isPage = (path: string) => window.location.pathname.startsWith(path)

// Whoever wants the one needn't load the other.
async function show(element: HTMLElement) {
  if (isPage('/showcase')) {
    const { ShowcaseGate } = await import('@/dev/showcase/showcase-gate')
    createRoot(element).render(<ShowcaseGate />)
  } else if (isPage('/dev/viewer')) {
    const { ViewerPage } = await import('@/dev/viewer/viewer-page')
    createRoot(element).render(<ViewerPage />)
  } else {
    const { start } = await import('@/shell/start')
    await start(element)
  }
}

if (root) show(root)
