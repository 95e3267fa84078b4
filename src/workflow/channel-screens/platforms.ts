/*
 * Holds what differs between Instagram and Facebook, so that one card and one set of actions can
 * serve both, and carries accounts into and out of the draft. The draft keeps three texts for each
 * platform under composed names such as instagramHandle: draftAccount reads them, and withAccount
 * builds the patch that replaces them together.
 */
import { siteAddresses } from '../../bridge/sites';
import type { WorkflowDraft } from '../../model/workflow';
import type { SocialAccount, SocialPlatform } from '../channels/social-accounts';
import type { DraftPatch } from '../core/shared-fields';

export type AccountField = 'handle' | 'name' | 'url';

/** All in which the cards of Instagram and Facebook differ. */
interface PlatformTexts {
  word: string;
  brand: string;
  mark: string;
  /** What the creator has there. */
  things: string;
  openApp: string;
  guideTitle: string;
  guide: string[];
  formTitle: string;
  /** The fields of the form, in their order. */
  fields: [field: AccountField, label: string, placeholder: string][];
  /**
   * The message of the error that saveAccount throws when all three fields are empty.
   */
  emptyForm: string;
}

/**
 * The Record type makes the compiler demand an entry here for any platform that is added to
 * SocialPlatform.
 */
export const platforms: Record<SocialPlatform, PlatformTexts> = {
  instagram: {
    word: '인스타그램',
    brand: 'Instagram',
    mark: '◎',
    things: '계정',
    openApp: '◎ 인스타그램 앱 열기 · 로그인 계정 확인',
    guideTitle: '💡 인스타그램 연동 · 릴스 업로드 방법',
    guide: [
      '목록에서 올릴 계정을 고르거나, 아래에 새 계정을 등록하세요.',
      '인스타그램 앱을 열어 같은 계정으로 로그인돼 있는지 확인하세요.',
      '완성 영상을 기기에 저장한 뒤 릴스로 올리고, 복사한 제목·설명을 붙여넣으세요.',
    ],
    formTitle: '➕ 내 인스타그램 계정 등록 · 추가',
    fields: [
      ['handle', '인스타그램 아이디 (@아이디)', '@my_instagram_id'],
      ['name', '계정 이름 · 메모 (선택)', '예: 내 쇼핑 릴스 계정'],
      ['url', '프로필 주소 (비워두면 자동 생성)', `${siteAddresses.instagram}my_instagram_id/`],
    ],
    emptyForm: '@인스타그램 아이디을 입력해주세요.',
  },
  facebook: {
    word: '페이스북',
    brand: 'Facebook',
    mark: 'f',
    things: '계정·페이지',
    openApp: 'f 페이스북 앱 열기 · 프로필/페이지 확인',
    guideTitle: '💡 페이스북 연동 · 릴스/페이지 업로드 방법',
    guide: [
      '목록에서 올릴 계정이나 페이지를 고르거나, 아래에 새로 등록하세요.',
      '페이스북 앱을 열어 그 프로필이나 페이지로 전환하세요.',
      '완성 영상을 기기에 저장한 뒤 릴스로 올리고, 복사한 제목·설명을 붙여넣으세요.',
    ],
    formTitle: '➕ 내 페이스북 계정 · 페이지 등록',
    fields: [
      ['name', '페이스북 페이지 · 계정 이름', '예: 내 브랜드 공식 페이지'],
      ['handle', '페이지 @아이디 또는 구분 이름', '@my_facebook_page'],
      ['url', '페이스북 페이지/프로필 주소 (선택)', `${siteAddresses.facebook}my_facebook_page`],
    ],
    emptyForm: '페이스북 페이지·계정 이름을 입력해주세요.',
  },
};

/**
 * The form and saveAccount both take their ids from here, so they can't drift apart: 'facebook'
 * and 'url' give 'workflow-facebook-url'.
 */
export const accountFieldId = (platform: SocialPlatform, field: AccountField) => `workflow-${platform}-${field}`;

/** The account that the draft has chosen on a platform; each text is empty where it has none. */
export function draftAccount(draft: WorkflowDraft, platform: SocialPlatform): Record<AccountField, string> {
  return {
    handle: draft[`${platform}Handle`] ?? '',
    name: draft[`${platform}Name`] ?? '',
    url: draft[`${platform}Url`] ?? '',
  };
}

export function withAccount(platform: SocialPlatform, account: SocialAccount | undefined): DraftPatch {
  // These defaults stand in for undefined and not for an empty text. Without an account the handle
  // and the name are cleared and the address becomes the platform's general one, while an account
  // with an empty address keeps it empty.
  const { handle = '', name = '', url = siteAddresses[platform] } = account ?? {};
  return { [`${platform}Handle`]: handle, [`${platform}Name`]: name, [`${platform}Url`]: url };
}
