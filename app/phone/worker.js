// Keeps the app's own files, so that the app opens without a network. The build puts in their list and its hash.
const version = '__VERSION__'
const files = __FILES__

self.addEventListener('install', event => {
  event.waitUntil(keepFiles().then(() => self.skipWaiting()))
})

/** After a release three at a time: quickly, and with room left for what the user does meanwhile. */
async function keepFiles() {
  const cache = await caches.open(version)
  if (!(await caches.match('/'))) await keepAll(cache).catch(() => {})
  const waiting = files.values()
  const keep = async () => {
    for (const file of waiting) {
      if (await cache.match(file)) continue
      // hashed files never change: one that an older release brought is taken from there
      const kept = file.startsWith('/assets/') && (await caches.match(file))
      await (kept ? cache.put(file, kept) : cache.add(file))
    }
  }
  await Promise.all([keep(), keep(), keep()])
}

/** Whoever has none yet gets them in one answer; the start page comes by itself, with what it is allowed. */
async function keepAll(cache) {
  const all = await (await fetch('/files')).formData()
  for (const file of files.slice(1)) if (all.has(file)) await cache.put(file, new Response(all.get(file)))
}

self.addEventListener('activate', event => {
  event.waitUntil(
    caches
      .keys()
      .then(names => Promise.all(names.filter(name => name !== version).map(name => caches.delete(name))))
      .then(() => self.clients.claim()),
  )
})

self.addEventListener('fetch', event => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (request.method !== 'GET' || origin !== self.location.origin || pathname.startsWith('/api/')) return
  event.respondWith(request.mode === 'navigate' ? newestStart(request) : keptOrFetched(request))
})

/** The start page comes from the server, so that a new release shows at once; without an answer, from here. */
async function newestStart(request) {
  try {
    const reply = await fetch(request, { signal: AbortSignal.timeout(3000) })
    if (reply.ok) return reply
  } catch {}
  return (await caches.match('/')) ?? fetch(request)
}

const keptOrFetched = async request => (await caches.match(request, { ignoreSearch: true })) ?? fetch(request)
