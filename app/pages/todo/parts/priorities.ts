/** The quadrants as the form and the detail page call them. */
export const priorities = [
  { value: 1, text: '重要紧急', dot: 'var(--color-danger)', tone: 'danger' },
  { value: 2, text: '重要不紧急', dot: 'var(--color-warning)', tone: 'warning' },
  { value: 3, text: '不重要紧急', dot: 'var(--color-primary)', tone: 'primary' },
  { value: 4, text: '不重要不紧急', dot: 'var(--color-hint)', tone: 'plain' },
] as const
