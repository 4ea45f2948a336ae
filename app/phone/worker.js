// Keeps the app's own files, so that the app opens without a network. The build puts in their list and its hash.
const version = '__VERSION__'
const files = __FILES__

self.addEventListener('install', event => {
  event.waitUntil(keepFiles().then(() => self.skipWaiting()))
})
/** The app found nothing kept. */
self.addEventListener('message', event => event.waitUntil(keepFiles()))

/** After a release three at a time: quickly, and with room left for what the user does meanwhile. The start page comes last. */
async function keepFiles() {
  const cache = await caches.open(version)
  if (await cache.match('/')) return
  if (!(await caches.match('/'))) await keepAll(cache).catch(() => {})
  const waiting = files.slice(1).values()
  const keep = async () => {
    for (const file of waiting) {
      if (await cache.match(file)) continue
      // hashed files never change: one that an older release brought is taken from there
      const kept = file.startsWith('/assets/') && (await caches.match(file))
      await (kept ? cache.put(file, kept) : cache.add(file))
    }
  }
  await Promise.all([keep(), keep(), keep()])
  await cache.add('/')
}

/** Whoever has none yet gets them in one answer; the start page comes by itself, with what it is allowed. */
async function keepAll(cache) {
  const all = await (await fetch('/files')).formData()
  for (const file of files.slice(1)) if (all.has(file)) await cache.put(file, new Response(all.get(file)))
}

/** Windows that are still open show the release before this one, and need its pages. */
self.addEventListener('activate', event => {
  event.waitUntil(
    caches
      .keys() // the oldest first
      .then(names => Promise.all(names.slice(0, -2).map(name => caches.delete(name))))
      .then(() => self.clients.claim()),
  )
})

self.addEventListener('fetch', event => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (request.method !== 'GET' || origin !== self.location.origin || pathname.startsWith('/api/')) return
  if (request.cache === 'no-store') return // it asks what the server has now
  const isStart = request.mode === 'navigate' && !files.slice(1).includes(pathname)
  event.respondWith(isStart ? startPage(request) : keptOrFetched(request))
})

/**
 * The start page is there at once, on a silent line too. Meanwhile the browser looks for a new release, which shows at the
 * next start. Only who reloads wants it now.
 */
async function startPage(request) {
  if (request.cache === 'no-cache' || request.cache === 'reload') {
    const newest = await fetch(request, { signal: AbortSignal.timeout(3000) }).catch(() => undefined)
    if (newest?.ok) return newest
  }
  return (await caches.match('/', { cacheName: version })) ?? fetch(request)
}

async function keptOrFetched(request) {
  const how = { ignoreSearch: true }
  const kept = await caches.match(request, { ...how, cacheName: version })
  return kept ?? (await caches.match(request, how)) ?? fetch(request)
}
