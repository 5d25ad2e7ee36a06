import { lazyPart } from '@/core/async/load-part'
import {
  accountManageRoute,
  actionRoute,
  DOCUMENT_ROUTE_PATTERN,
  documentAccessRoute,
  documentsOpenRoute,
  documentsRoute,
  documentUrlOpenRoute,
  emailVerifiedRoute,
  externalRedirectRoute,
  integrationAuthRoute,
  integrationOpenRoute,
  integrationReauthRoute,
  inviteAcceptRoute,
  linkConsumeRoute,
  newDocumentRoute,
  pdfToolRoute,
  pdfToolsRoute,
  pickerRoute,
  rootRoute,
  settingsRoute,
  signatureRoute,
  signinCallbackRoute,
  signinRoute,
  signinStartRoute,
  signoutRoute,
  signupStartRoute,
  slackRoute,
  toolRoute,
} from '@/core/navigation/routes'
import type { ScreenRow } from '@/shell/screen-table'

const shareRoutes = () => import('@/shell/share-routes')
const drivePages = () => import('@/shell/drive-pages')
const startLinks = () => import('@/shell/start-links')
const signInPages = () => import('@/shell/sign-in/sign-in-pages')

const Documents = lazyPart(async () => (await import('@/dashboard/dashboard-page')).DashboardPage)

/** Every screen of the application. The first row that matches the address is shown. */
export const SCREENS: readonly ScreenRow[] = [
  { route: rootRoute.route(), audience: 'everyone', Screen: Documents, header: 'documents' },
  { route: documentsRoute.route(), audience: 'everyone', Screen: Documents, header: 'documents' },
  // A tab that has no document yet
  { route: newDocumentRoute.route(), audience: 'everyone', Screen: Documents, header: 'documents' },
  // The settings open over the list of documents.
  { route: settingsRoute.route(), audience: 'everyone', Screen: Documents, header: 'documents' },
  {
    route: pickerRoute.route(),
    isPrefix: true,
    audience: 'everyone',
    Screen: lazyPart(async () => (await import('@/shell/file-picker/picker-page')).PickerPage),
  },
  {
    route: DOCUMENT_ROUTE_PATTERN,
    audience: 'everyone',
    Screen: lazyPart(async () => (await import('@/document-screen/route/document-route')).DocumentRoute),
    theme: 'dark',
    header: 'document',
    isFetchedAhead: true,
  },
  {
    route: signinRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await signInPages()).ClaimDocuments),
  },
  {
    route: signinCallbackRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await signInPages()).SigninCallback),
  },
  {
    route: signinStartRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await signInPages()).SigninStart),
  },
  {
    // From links of earlier versions
    route: '/login/start',
    isPrefix: true,
    audience: 'everyone',
    Screen: lazyPart(async () => (await signInPages()).SigninStart),
  },
  {
    route: signupStartRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await signInPages()).SignupStart),
  },
  {
    route: signoutRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await signInPages()).SigninOut),
    // Also without a connection: it says what the server hasn't got yet.
    isFetchedAhead: true,
  },
  {
    route: accountManageRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await signInPages()).AccountManage),
  },
  {
    route: emailVerifiedRoute.route(),
    isPrefix: true,
    audience: 'everyone',
    Screen: lazyPart(async () => (await signInPages()).EmailVerified),
  },
  {
    route: externalRedirectRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await import('@/shell/sign-in/external-redirect')).ExternalRedirect),
  },
  {
    route: documentUrlOpenRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await import('@/shell/open-url/open-url-page')).OpenUrl),
  },
  {
    route: linkConsumeRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await shareRoutes()).ConsumeLink),
  },
  {
    route: inviteAcceptRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await shareRoutes()).AcceptInvite),
  },
  {
    route: documentAccessRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await shareRoutes()).DocumentAccess),
  },
  {
    route: toolRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await import('@/shell/tool-page')).ToolPage),
    header: 'builder',
  },
  {
    route: documentsOpenRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await startLinks()).NewDocumentLink),
  },
  {
    route: actionRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await startLinks()).ActionLink),
  },
  {
    route: pdfToolsRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await import('@/builder/pdf-tools/tool-page/tool-page')).PdfToolRoute),
  },
  {
    route: pdfToolRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await import('@/builder/pdf-tools/tool-page/tool-page')).PdfToolRoute),
  },
  {
    route: integrationAuthRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await drivePages()).DriveConsent),
  },
  {
    route: integrationOpenRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await drivePages()).OpenFromDrive),
  },
  {
    route: integrationReauthRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await drivePages()).ReauthorizeDrive),
  },
  {
    route: slackRoute.route(),
    isPrefix: true,
    audience: 'everyone',
    Screen: lazyPart(async () => (await drivePages()).OpenFromChat),
  },
  {
    route: signatureRoute.route(),
    audience: 'everyone',
    Screen: lazyPart(async () => (await import('@/signatures/remote-signing/signature-screen')).SignatureScreen),
    theme: 'dark',
  },
  {
    // The native window begins here, before it knows which page to show.
    route: '/webview/init',
    audience: 'everyone',
    Screen: lazyPart(async () => () => null),
  },
  {
    route: '/dev/signing',
    audience: 'staff',
    Screen: lazyPart(async () => (await import('@/dev/signing-host')).default),
  },
  {
    route: '/dev/engine',
    audience: 'staff',
    Screen: lazyPart(async () => (await import('@/dev/engine-benchmarks/engine-page')).EnginePage),
  },
  {
    route: '/showcase',
    isPrefix: true,
    audience: 'staff',
    Screen: lazyPart(async () => (await import('@/dev/showcase/showcase-page')).default),
    theme: 'own',
  },
  {
    route: '/dev/viewer',
    isPrefix: true,
    audience: 'staff',
    Screen: lazyPart(async () => (await import('@/dev/viewer/viewer-page')).ViewerPage),
    theme: 'own',
  },
  {
    route: '/',
    isPrefix: true,
    audience: 'everyone',
    Screen: lazyPart(async () => (await import('@/ui/failures/not-found-view')).NotFoundView),
    header: 'documents',
  },
]
