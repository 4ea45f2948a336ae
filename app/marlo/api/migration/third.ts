/*
 * Logs in through Apple or WeChat with the caller's record, then shows the default toast.
 */
import { fields, post } from '../table'

export const ThirdLoginApi = {
  apple: {
    login: post('third/apple/login', { body: fields, loading: '登录中', toast: true }),
  },
  wechat: {
    login: post('third/wechat/login', { body: fields, loading: '登录中', toast: true }),
  },
}

export default ThirdLoginApi
