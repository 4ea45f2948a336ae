/** The phone asks before it calls. */
export function dial(number: string) {
  location.href = `tel:${number.replace(/[^\d+]/g, '')}`
}
