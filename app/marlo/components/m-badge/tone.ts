/**
 * Limits a tone to five words; others fail type checking.
 */
export type Tone = 'danger' | 'warning' | 'primary' | 'success' | 'plain'
