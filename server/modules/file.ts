/*
 * Takes uploads of pictures and sounds, telling their kind from the first bytes and not from the
 * name or type that was sent. It also registers dropUnnamed as due work for files.
 */
import { due } from '../due'
import { keepUpload } from '../files'
import { refuse } from '../refusal'
import { routes } from '../routes'
import { dropUnnamed } from '../unnamed'

/** How pictures and sounds begin ("?" is any byte), by the name ending that tells browsers what they are. */
const beginnings: Record<string, string[]> = {
  png: ['\x89PNG\r\n\x1a\n'],
  jpg: ['\xff\xd8\xff'],
  gif: ['GIF87a', 'GIF89a'],
  webp: ['RIFF????WEBP'],
  avif: ['????ftypavif'],
  heic: ['????ftyphei', '????ftyphev', '????ftypmif1', '????ftypmsf1'],
  m4a: ['????ftypM4A', '????ftypmp4', '????ftypiso', '????ftyp3gp'],
  wav: ['RIFF????WAVE'],
  ogg: ['OggS'],
  weba: ['\x1a\x45\xdf\xa3'],
  amr: ['#!AMR'],
  aac: ['\xff\xf1', '\xff\xf9'],
  mp3: ['ID3', '\xff\xfb', '\xff\xfa', '\xff\xf3', '\xff\xf2', '\xff\xe3'],
}

/**
 * Latin1 gives one character per byte, and 16 cover the longest pattern, which has 12. Data that
 * ends too early fits no pattern, and an empty file gives undefined.
 */
function endingOf(data: Buffer) {
  const start = data.toString('latin1', 0, 16)
  const fits = (beginning: string) => [...beginning].every((byte, i) => byte === '?' || byte === start[i])
  return Object.keys(beginnings).find(ending => beginnings[ending]?.some(fits))
}

due('files', dropUnnamed)

export default routes('/infra/file', {
  'POST /upload': {
    prepare: async call => {
      // Answers with the address once the upload is kept.
      const address = await keepUpload(call, start => endingOf(start) ?? refuse('只能上传图片或录音'))
      return () => address
    },
  },
})
