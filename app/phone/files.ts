/** Puts a file among the user's own: where the browser keeps downloads. */
export function saveFile(name: string, content: Blob | string) {
  const link = document.createElement('a')
  link.download = name
  link.href = URL.createObjectURL(content instanceof Blob ? content : new Blob([content]))
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

/** The files that the user picks, none when he goes back; `attributes` tell the browser which these may be. */
export async function pickFiles(attributes: Record<string, string> = {}) {
  const input = document.createElement('input')
  for (const [name, value] of Object.entries({ ...attributes, type: 'file' })) input.setAttribute(name, value)
  input.hidden = true
  document.body.append(input) // phones throw away what stands nowhere while he looks through his album
  await new Promise(resolve => {
    input.addEventListener('change', resolve)
    input.addEventListener('cancel', resolve)
    // Chrome before 113 doesn't tell of who chose nothing. He is back when he touches the page; a photo may still be coming
    addEventListener('pointerdown', () => setTimeout(resolve, 30_000), { once: true })
    input.click()
  })
  input.remove()
  return [...(input.files ?? [])]
}

/** The usual ending of a file of this content type: 'image/svg+xml' gives 'svg'. */
export const endingOf = (type: string) => type.split(/[/;+]/)[1] || 'bin'

/** A local path serves as an address on every page, until the app closes. */
export const pathOf = (file: Blob) => URL.createObjectURL(file)
export const openFile = async (path: string) => (await fetch(path)).blob()
