/** Opens the phone's share sheet; false when it has none, or the user closed it. */
export async function share(content: { title: string; text?: string; url?: string }) {
  if (!navigator.share) return false
  return navigator.share(content).then(
    () => true,
    () => false,
  )
}

export const canShare = () => 'share' in navigator
