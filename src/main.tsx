import './ui/style/global.css'
import { createRoot } from 'react-dom/client'

const root = document.getElementById('root')
const isShowcase = window.location.pathname.startsWith('/showcase')

// Whoever wants the one needn't load the other.
async function show(element: HTMLElement) {
  if (isShowcase) {
    const { ShowcaseGate } = await import('@/dev/showcase/showcase-gate')
    createRoot(element).render(<ShowcaseGate />)
  } else {
    const { start } = await import('@/shell/start')
    await start(element)
  }
}

if (root) show(root)
