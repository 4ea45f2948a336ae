// Plays sounds, one at a time: another one that starts makes the one before it pause.

interface Heard {
  /** It can be played, or the phone loads nothing before the user wants it. */
  ready(): void
  play(): void
  pause(): void
  ended(): void
  error(error: unknown): void
  /** In seconds; the length is 0 until it is known. */
  time(now: number, length: number): void
}

let playing: HTMLAudioElement | undefined

export function openSound(src: string, heard: Heard) {
  const audio = new Audio()
  const tellTime = () => heard.time(audio.currentTime, Number.isFinite(audio.duration) ? audio.duration : 0)
  // some phones say nothing at all
  const patience = setTimeout(heard.ready, 1500)
  const events: Record<string, () => void> = {
    canplay: heard.ready,
    suspend: heard.ready,
    durationchange: tellTime,
    timeupdate: tellTime,
    pause: heard.pause,
    ended: heard.ended,
    error: () => heard.error(audio.error),
    play() {
      if (playing !== audio) playing?.pause()
      playing = audio
      heard.play()
    },
  }
  for (const [name, hear] of Object.entries(events)) audio.addEventListener(name, hear)
  audio.preload = 'metadata'
  audio.src = src
  return {
    /** Rejects when the phone doesn't let it start. */
    play: () => audio.play(),
    pause: () => audio.pause(),
    seek(seconds: number) {
      audio.currentTime = seconds
    },
    setRate(rate: number) {
      audio.defaultPlaybackRate = audio.playbackRate = rate
    },
    close() {
      clearTimeout(patience)
      for (const [name, hear] of Object.entries(events)) audio.removeEventListener(name, hear)
      audio.pause()
      audio.removeAttribute('src')
      audio.load() // ends its download
      if (playing === audio) playing = undefined
    },
  }
}
