// Part of the service worker: what arrives while the app is closed, and what a tap on it opens.
self.addEventListener('push', event => {
  const { title, text, about, isSilent } = event.data.json()
  const looks = { body: text, icon: '/icons/app-192.png', silent: isSilent, tag: `notice-${about?.id}` }
  event.waitUntil(self.registration.showNotification(title, { ...looks, data: { about } }))
})

self.addEventListener('notificationclick', event => {
  event.notification.close()
  event.waitUntil(showApp(event.notification.data?.about))
})

/** The app finds in its address what to open, be it running, about to start or closed. */
async function showApp(about) {
  const address = `/#/pages/notification/index?${new URLSearchParams(about)}`
  const [open] = await self.clients.matchAll({ type: 'window' })
  if (!open) return self.clients.openWindow(address)
  await open.focus().catch(() => {})
  return open.navigate(address)
}
