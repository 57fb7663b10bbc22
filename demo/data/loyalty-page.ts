import type { HomepageCard, PageComponent, PageContent } from '../../src/app/loyalty/types.ts';
import { GREEN, PICTURES } from './pictures.ts';

const said = (en: string, he: string) => ({ en, he });

/**
 * The club's card on the home screen, by kind of visitor: members with enough points to redeem (1), with too few (2)
 * and with none (4), and visitors who aren't members (3).
 */
export const homeCards: Record<number, HomepageCard> = (() => {
  const specialsAndCouponsBtns = {
    btnTextColor: GREEN,
    btnBackgroundColor: `${GREEN}1a`,
    loyaltyCouponsBtn: { isActive: true, text: said('coupons', 'קופונים') },
    loyaltySpecialsBtn: { isActive: true, text: said('club specials', 'מבצעי מועדון') },
  };
  const progressBar = { text: said('{points amount}', '{points amount}'), barColor: '#dfe4e1', progressColor: GREEN };
  return {
    1: {
      title: { text: said('{points amount} points are waiting', '{points amount} נקודות מחכות לך') },
      subTitle: {
        text: said('They take ₪{cashback amount} off your order', 'הן שוות ₪{cashback amount} הנחה בהזמנה'),
      },
      specialsAndCouponsBtns,
    },
    2: {
      title: { text: said('You have {points amount} points', 'צברת {points amount} נקודות') },
      subTitle: { text: said('{money amount} more and they are money', 'עוד {money amount} והן שוות כסף') },
      progressBar,
      specialsAndCouponsBtns,
    },
    3: {
      title: { text: said('The Green Basket Club', 'מועדון גרין בסקט') },
      subTitle: {
        text: said('Member prices, and points on every order', 'מחירי מועדון, ונקודות על כל הזמנה'),
      },
      button: { text: said('Join', 'הצטרפות'), textColor: '#ffffff', backgroundColor: GREEN },
    },
    4: {
      title: { text: said('Your first points are on their way', 'הנקודות הראשונות בדרך') },
      subTitle: { text: said('From {points amount} on they are money', 'החל מ-{points amount} הן שוות כסף') },
      progressBar,
      specialsAndCouponsBtns,
    },
  };
})();

const calculator: PageContent = {
  isTitleTextOn: true,
  isSubTitleTextOn: true,
  isTextDescOn: true,
  textDesc: said(
    '{spending amount} a month bring {club points amount} {club points name}.',
    '{spending amount} בחודש מזכים ב-{club points amount} נקודות.',
  ),
  isText2On: true,
  calculationClubId: 1,
};

const parts = (components: Omit<PageComponent, 'sort'>[]): PageComponent[] =>
  components.map((component, sort) => ({ isActive: true, ...component, sort }));

/**
 * The parts of the club's page in the retailer's own design: for visitors who aren't members (0), and for members of
 * the club with the id 1.
 */
export const pageDesign: Record<number, PageComponent[]> = {
  0: parts([
    { type: 1, content: { isTitleTextOn: true, isSubTitleTextOn: true } },
    { type: 4, content: calculator },
    { type: 2, content: { mobileMarketingBannerAccessibility: 'Fruit and vegetables' } },
    { type: 7, content: { isTitleTextOn: true, titleText: said('For members only', 'לחברי המועדון בלבד') } },
    { type: 8, content: { isDescriptionTextOn: true, isDuplicate: true, duplicateAfter: [4] } },
    {
      type: 5,
      content: {
        isTitleTextOn: true,
        isTextualButtonOn: true,
        externalServicesButtonText: said('See who takes your points', 'איפה עוד מכבדים את הנקודות'),
        externalServicesHtml: said(
          '<h3>Your points also pay here</h3><ul><li>Corner Bakery</li><li>Night Cinema</li><li>City Bikes</li></ul><p>Show <a href="/loyalty-club">your club card</a> there.</p>',
          '<h3>הנקודות מכובדות גם כאן</h3><ul><li>מאפיית הפינה</li><li>קולנוע לילה</li><li>אופני העיר</li></ul><p>יש להציג שם את <a href="/loyalty-club">כרטיס המועדון</a>.</p>',
        ),
      },
    },
    {
      type: 9,
      content: {
        questionsList: {
          en: [
            { question: 'When do I get my points?', answer: 'On the day after your order has arrived.' },
            { question: 'Do they expire?', answer: 'Not as long as you are a member.' },
          ],
          he: [
            { question: 'מתי מקבלים את הנקודות?', answer: 'ביום שאחרי הגעת ההזמנה.' },
            { question: 'האם הן פוקעות?', answer: 'לא, כל עוד חברים במועדון.' },
          ],
        },
      },
    },
    {
      type: 10,
      content: {
        titleText: said('A hundred points are worth ₪5 of groceries.', 'מאה נקודות שוות 5 ₪ בקניית מזון.'),
      },
    },
  ]),
  1: parts([
    {
      type: 11,
      content: {
        isNotEligibleTitleTextOn: true,
        isNotEligibleDescriptionTextOn: true,
        isAfterRedeemedTitleTextOn: true,
        afterRedeemedButtonText: said('Take them back', 'ביטול המימוש'),
      },
    },
    {
      type: 14,
      content: {
        isPopupTitleOn: true,
        isMarkTitleTextOn: true,
        isNotAccumulateIconOn: true,
        isNotAccumulateTitleTextOn: true,
      },
    },
    { type: 12, content: { isTitleTextOn: true } },
    { type: 7 },
    {
      type: 5,
      content: { isExternalServicesCodeActive: true, isButtonTextOn: true, isPopupTextOn: true, buttonColor: GREEN },
    },
    { type: 4, content: { ...calculator, isTitleTextOn: false } },
    { type: 9 },
    { type: 10 },
  ]),
};

export const pagePictures = { mobileLpdMarketingComponent: `${PICTURES}/scenes/market.jpg` };
