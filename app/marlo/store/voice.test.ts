/*
 * Runs the voice store against one mocked function that stands in for both API calls, so a queued
 * reply goes to whichever method asks next. Each test gets a fresh Pinia, while the mock is shared
 * and keeps its record of calls between tests.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useVoiceStore } from './voice'

const listen = vi.hoisted(() => vi.fn())
vi.mock('@/marlo/api/tallora/voice', () => ({ VoiceApi: { speechToText: listen, executeVoiceCommand: listen } }))
beforeEach(() => setActivePinia(createPinia()))

test('what was heard is kept, the newest fifty; a refusal leaves nothing', async () => {
  const voice = useVoiceStore()
  voice.setLanguage('yue-HK')
  // An inherited property name is no language: the next upload must still go out as yue-HK.
  voice.setLanguage('constructor')
  // A confidence of 0 must come back as null.
  listen.mockResolvedValueOnce({ code: 0, data: { text: '开会', confidence: 0, duration: 3 } })
  expect(await voice.speechToText('a.mp3')).toMatchObject({ text: '开会', confidence: null, audioDuration: 3 })
  expect(listen).toHaveBeenCalledWith('a.mp3', 'yue-HK', 'mp3')
  listen.mockResolvedValueOnce({ code: 400, data: null })
  expect(await voice.speechToText('b.mp3')).toBeNull()
  listen.mockRejectedValueOnce(new Error('no answer'))
  await expect(voice.executeVoiceCommand('c.mp3')).rejects.toThrow()
  expect([voice.isTranscribing, voice.transcriptionHistory.length, voice.lastTranscriptionText]).toEqual([
    false,
    1,
    '开会',
  ])
  // Entries 0 to 49 fill all fifty places, so the one heard earlier drops out and 49 stands first.
  for (let i = 0; i < 50; i++) voice.addTranscriptionToHistory({ text: `${i}` })
  expect(voice.transcriptionHistory.map(({ text }) => text)).not.toContain('开会')
  expect([voice.transcriptionHistory.length, voice.recentTranscriptions[0]?.text]).toEqual([50, '49'])
  voice.reset()
  expect([voice.transcriptionHistory.length, voice.currentLanguageLabel]).toEqual([0, '粤语'])
})

test('without command mode no recording is sent to be obeyed', async () => {
  listen.mockClear()
  const voice = useVoiceStore()
  voice.toggleCommandRecognition()
  expect(await voice.executeVoiceCommand('a.mp3')).toBeNull()
  expect(listen).not.toHaveBeenCalled()
})
