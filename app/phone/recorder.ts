// Records the microphone. Who starts a recording holds it: nobody else hears of its end.

export interface Recording {
  sound: Blob
  /** Milliseconds. */
  duration: number
}

/** Why there is no recording: the user forbids it, or closed the phone's question; the page came without https; or else. */
type RecorderFault = 'permission' | 'cancel' | 'insecure' | 'failure'
export function recorderFault(error: unknown): RecorderFault {
  if (!isSecureContext) return 'insecure'
  if (!(error instanceof DOMException) || error.name !== 'NotAllowedError') return 'failure'
  return error.message.includes('dismissed') ? 'cancel' : 'permission'
}

/** Rejects when there is nothing to record with. */
export async function startRecording(longest = 60_000) {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
  const release = () => stream.getTracks().forEach(track => track.stop())
  try {
    const recorder = new MediaRecorder(stream)
    const pieces: Blob[] = []
    recorder.ondataavailable = ({ data }) => pieces.push(data)
    const startedAt = performance.now()
    const ended = new Promise<Recording>((resolve, reject) => {
      // also when a call takes the microphone away: what was said until then is kept
      recorder.onstop = () =>
        resolve({ sound: new Blob(pieces, { type: recorder.mimeType }), duration: performance.now() - startedAt })
      recorder.onerror = reject
    }).finally(release)
    recorder.start()
    const stop = () => {
      clearTimeout(limit)
      if (recorder.state !== 'inactive') recorder.stop()
    }
    const limit = setTimeout(stop, longest)
    return { ended, stop }
  } catch (error) {
    release()
    throw error
  }
}
