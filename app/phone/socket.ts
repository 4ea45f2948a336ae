import { onAppHide, onAppShow } from './hooks'
import { onNetworkChange } from './network'

/** Milliseconds between two tries. They grow as long as nobody answers. */
const [shortest, longest] = [1000, 300_000]

interface Line {
  /** What is said first; nothing, when there is nobody to speak for. */
  greeting(): Promise<string | undefined>
  heard(message: string): void
  /** Whether the server can be heard, each time that this may have changed. */
  stands(isOpen: boolean): void
}

/**
 * Keeps a socket open while the app is in front, whatever becomes of the network. Answers how to begin anew, for somebody
 * else say.
 */
export function keepSocket(address: string, { greeting, heard, stands }: Line) {
  let socket: WebSocket | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let pause = shortest
  let turn = 0

  function close() {
    turn++
    clearTimeout(timer)
    socket?.close()
    stands(false)
  }
  async function open() {
    close()
    const mine = turn
    const text = document.hidden ? undefined : await greeting()
    if (!text || mine !== turn) return
    const opened = new WebSocket(new URL(address, location.href).href.replace('http', 'ws'))
    socket = opened
    opened.onopen = () => opened.send(text)
    opened.onmessage = ({ data }) => {
      pause = shortest
      if (mine === turn) stands(true)
      heard(String(data))
    }
    opened.onclose = () => {
      if (mine !== turn) return
      stands(false)
      timer = setTimeout(open, pause * (0.5 + Math.random())) // many may have lost the server at the same moment
      pause = Math.min(pause * 2, longest)
    }
  }
  function begin() {
    pause = shortest
    void open()
  }
  onAppShow(begin)
  onAppHide(close)
  onNetworkChange(begin)
  return begin
}
