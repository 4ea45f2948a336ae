// For tests: a stand-in for a browser maker's push service, and a device that listens there.
import { createDecipheriv, createECDH, hkdfSync, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'

/** `status` is what it answers. What arrived is read with the device's own key, as its browser does. */
export async function startPushService() {
  const own = createECDH('prime256v1')
  own.generateKeys()
  const auth = randomBytes(16)
  const messages: { title: string; about: Record<string, string> }[] = []
  // The handler reads the status anew at each request, and Object.assign below gives back this
  // very object: a test that sets it changes the next answer.
  const service = { status: 201 }

  function read(sent: Buffer) {
    // Ahead of the ciphertext stand 16 bytes of salt, 4 of record size, one for the length of the
    // sender's public key, and that key. With its 65 bytes the ciphertext begins at 86.
    const [salt, length] = [sent.subarray(0, 16), sent.readUInt8(20)]
    const sender = sent.subarray(21, 21 + length)
    const derive = (secret: Buffer, salt: Buffer, info: Buffer | string, length: number) =>
      Buffer.from(hkdfSync('sha256', secret, salt, info, length))
    // The receiver's key comes before the sender's, as on the sending side; swapped, they give
    // another key and final() throws.
    const info = Buffer.concat([Buffer.from('WebPush: info\0'), own.getPublicKey(), sender])
    const secret = derive(own.computeSecret(sender), auth, info, 32)
    const key = derive(secret, salt, 'Content-Encoding: aes128gcm\0', 16)
    const nonce = derive(secret, salt, 'Content-Encoding: nonce\0', 12)
    const decipher = createDecipheriv('aes-128-gcm', key, nonce).setAuthTag(sent.subarray(-16))
    const text = Buffer.concat([decipher.update(sent.subarray(21 + length, -16)), decipher.final()])
    // A byte of 2 closes the text of the last record, and padding may follow: both are cut off
    // before parsing.
    return JSON.parse(text.subarray(0, text.lastIndexOf(2)).toString())
  }

  const server = createServer(async (request, response) => {
    const sent = await buffer(request)
    if (service.status === 201) messages.push(read(sent))
    response.writeHead(service.status).end()
  }).listen(0, '127.0.0.1')
  // Port 0 lets the system choose one, which is known only once the server listens.
  await once(server, 'listening')
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return Object.assign(service, {
    address,
    messages,
    subscription: {
      endpoint: `${address}/send/5`,
      p256dh: own.getPublicKey('base64url'),
      auth: auth.toString('base64url'),
      site: 'tallora.example.com',
    },
    stop: () => void server.close(),
  })
}
