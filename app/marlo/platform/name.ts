/** The front end: others would be called "H5", "WechatOfficialAccount" or "WechatMiniProgram". */
export const platformName: string = 'App'
