/*
 * Starts the app in one synchronous run: stores go onto the Vue instance before the other services
 * are set up, navigation gets its pages before mounting, and offline keeping comes last.
 */
import '@/marlo/style/theme.css'
import '@/marlo/style/elements.css'
import { createApp } from 'vue'
import { pageOfLink } from '@/marlo/helper/link'
import { showDisplay } from '@/marlo/service/display'
import { signRequests } from '@/marlo/session/requests'
import { setupStores } from '@/marlo/store/setup'
import { keepForOffline } from '@/phone/installed'
import { followLink } from '@/phone/link'
import { start } from '@/phone/nav'
import App from './App.vue'
import { pages } from './pages'

const app = createApp(App)
setupStores(app)
showDisplay()
signRequests()
followLink(pageOfLink)
start(pages)
app.mount('#app')
keepForOffline()
