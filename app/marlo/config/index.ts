import { appOrigin } from '@/phone/device'
import { entryPage, routes, tabs } from './routes'

const setting = (value: string | undefined, otherwise: string) => value || otherwise

/** Where the server is and how the app introduces itself to it; set at build time through VITE_… variables. */
export const env = {
  baseUrl: setting(import.meta.env.VITE_BASE_URL, ''),
  apiPath: setting(import.meta.env.VITE_API_PATH, '/api'),
  tenantId: setting(import.meta.env.VITE_TENANT_ID, '1'),
  /** The kind of build that calls: a phone app. */
  terminal: setting(import.meta.env.VITE_TERMINAL, '31'),
  /** The address that shared links begin with. */
  webBaseUrl: setting(import.meta.env.VITE_WEB_BASE_URL, appOrigin()),
  /** Base of static pictures; "local" means those that come with the app. */
  staticBaseUrl: setting(import.meta.env.VITE_STATIC_BASE_URL, 'local'),
  socketPath: setting(import.meta.env.VITE_SOCKET_PATH, '/infra/ws'),
  /** Handed to the cloud function of the carrier's one-tap sign-in. */
  platformAppId: setting(import.meta.env.VITE_PLATFORM_APP_ID, ''),
  /** Where users write to; without it the app names no address. */
  supportEmail: setting(import.meta.env.VITE_SUPPORT_EMAIL, ''),
}

export const appInfo = { name: 'Tallora', displayName: '澄序记', version: '1.0.0' }

export const AppConfig = {
  appname: appInfo.displayName,
  entryPagePath: entryPage,
  pages: routes.map(({ meta }) => meta.route),
  tabBar: { custom: true, list: tabs },
  /** Milliseconds. Nobody waits longer than `save` for the server to take what the phone has kept. */
  networkTimeout: { request: 60_000, connectSocket: 60_000, uploadFile: 60_000, downloadFile: 60_000, save: 300 },
}
