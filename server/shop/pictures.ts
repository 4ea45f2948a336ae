// The pictures of what the shop sells first. They come with the server, not with the app: only shoppers load them.
import type { FastifyInstance } from 'fastify'
import { year } from '../files'

const files = import.meta.glob<string>('./pictures/*.svg', { eager: true, query: '?raw', import: 'default' })
const base = '/product/picture/'
export const pictureOf = (name: string) => `/api${base}${name}.svg`

export function servePictures(api: FastifyInstance) {
  for (const [file, picture] of Object.entries(files))
    api.get(file.replace('./pictures/', base), (_request, reply) =>
      reply.header('cache-control', year).type('image/svg+xml').send(picture),
    )
}
