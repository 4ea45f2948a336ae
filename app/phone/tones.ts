import { onAppShow } from './hooks'

/** By name: the notes of a short tune, in hertz. */
const tunes: Record<string, readonly number[]> = {
  default: [880, 1175, 880],
  gentle: [523, 659, 784],
  focus: [440],
  complete: [659, 988],
  chime: [1319],
  soft: [392, 523],
}
const noteLength = 0.18
const fading = 0.9

let audio: AudioContext | undefined
const sounding = new Set<AudioNode>()
/** In silence it costs the phone nothing. */
const rest = () => void (sounding.size || audio?.suspend())

/** Made while the finger is still down: that takes a slow phone longer than a tap may. */
let next: AudioContext | undefined
const prepare = () => void (next ??= new AudioContext())
/** Some phones let only a tap begin with sound: from then on tunes play by themselves, until the app goes into a pocket. */
function wake() {
  if (!next) return
  void audio?.close() // it may have gone silent there
  sounding.clear()
  audio = next
  next = undefined
  audio.resume().then(rest, () => {})
}
if (typeof document !== 'undefined') {
  const prepareAtTouch = () => addEventListener('pointerdown', prepare, { capture: true, once: true })
  prepareAtTouch()
  onAppShow(prepareAtTouch)
  addEventListener('click', wake, { capture: true })
}

/** Plays a tune; a name without one is silence. So is everything before the first tap. */
export function ring(name: string) {
  const notes = tunes[name]
  if (!notes || !audio) return
  audio.resume().catch(() => {})
  for (const [i, frequency] of notes.entries()) {
    const start = audio.currentTime + i * noteLength
    const [note, volume] = [new OscillatorNode(audio, { frequency }), new GainNode(audio, { gain: 0 })]
    volume.gain.setValueAtTime(0.2, start)
    volume.gain.exponentialRampToValueAtTime(0.001, start + fading)
    note.connect(volume).connect(audio.destination)
    note.start(start)
    note.stop(start + fading)
    sounding.add(note)
    note.onended = () => {
      sounding.delete(note)
      rest()
    }
  }
}
