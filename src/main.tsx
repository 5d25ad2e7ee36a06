import './ui/style/global.css'
import { createRoot } from 'react-dom/client'
import { ShowcaseGate } from '@/dev/showcase/showcase-gate'

const isShowcase = window.location.pathname.startsWith('/showcase')

const root = document.getElementById('root')
if (root) createRoot(root).render(isShowcase ? <ShowcaseGate /> : <main>Quillory PDF</main>)
