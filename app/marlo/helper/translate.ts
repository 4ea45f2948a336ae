/** The app speaks Chinese and loads no translations: the text that stands in the code is the text on the screen. */
export const translateOrFallback = (_key: string, fallback: string) => fallback
