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

/** Plays a tune; a name without one is silence. Browsers stay silent until someone has touched the app. */
export function ring(name: string) {
  const notes = tunes[name]
  if (!notes || !navigator.userActivation?.hasBeenActive) return
  audio ??= new AudioContext()
  void audio.resume()
  for (const [i, frequency] of notes.entries()) {
    const start = audio.currentTime + i * noteLength
    const [note, volume] = [new OscillatorNode(audio, { frequency }), new GainNode(audio, { gain: 0 })]
    volume.gain.setValueAtTime(0.2, start)
    volume.gain.exponentialRampToValueAtTime(0.001, start + fading)
    note.connect(volume).connect(audio.destination)
    note.start(start)
    note.stop(start + fading)
  }
}
