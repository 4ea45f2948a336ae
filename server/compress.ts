import { pipeline, Readable } from 'node:stream'
import { promisify } from 'node:util'
import { createGzip, gzip } from 'node:zlib'
import type { FastifyReply, FastifyRequest } from 'fastify'

const compress = promisify(gzip)
/** Below this an answer fits into one packet anyway. */
const small = 1000

/** Compresses what the API answers in JSON, beside the other requests: a list gets some fifteen times smaller. */
export async function compressed(request: FastifyRequest, reply: FastifyReply, payload: unknown) {
  const isJson = String(reply.getHeader('content-type')).startsWith('application/json')
  const isLong = payload instanceof Readable || (typeof payload === 'string' && payload.length > small)
  if (!isJson || !isLong) return payload
  reply.header('vary', 'accept-encoding')
  if (!/\bgzip\b/.test(String(request.headers['accept-encoding']))) return payload
  reply.header('content-encoding', 'gzip').removeHeader('content-length')
  // whoever leaves ends the one, and with it the other
  return payload instanceof Readable
    ? pipeline(payload, createGzip({ windowBits: 13, memLevel: 7 }), () => {})
    : compress(payload)
}
