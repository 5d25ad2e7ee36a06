import './ui/style/global.css'
import { start } from '@/shell/start'
import { SCREENS } from './screens'

const root = document.getElementById('root')
if (root) start(root, SCREENS)
