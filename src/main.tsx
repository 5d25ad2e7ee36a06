import './ui/style/global.css'
import { silentCallbackRoute } from '@/core/navigation/routes'
import { completeSilentSignIn } from '@/services/session/web-session'
import { start } from '@/shell/start'
import { SCREENS } from './screens'

const root = document.getElementById('root')
// In the hidden frame in which a session is renewed, nobody sees the application.
if (window.location.pathname === silentCallbackRoute()) void completeSilentSignIn()
else if (root) start(root, SCREENS)
