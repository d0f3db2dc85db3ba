// What Office and LibreOffice write into the places of a new master, in the languages that they come in: how to fill
// them, and not what they are for.

const said = [
  'click (here )?to (edit|add)|edit master|master (title|subtitle|text) style',
  'klicken.*(bearbeiten|hinzuf)|master.*bearbeiten',
  'modifie[rz] les? styles? d|cliquez.*(modif|ajout|édit)',
  '(haga|fai|feu|faga|premer?a?) cli[ck].*(modificar|cambiar|editar|agregar|añadir)|editar.*patrón|editeu',
  'clique.*(editar|adicionar)|editar.*(mestre|modelo global)',
  'fare clic.*(modificare|aggiungere|inserire)|modifica(re)? .*(stil.*testo|schema)',
  'klik(ken)? om.*(bewerken|maken|toe te voegen)|(tekst|titel|model)stijl.*bewerken',
  'klicka.*(ändra|redigera|lägga till)|redigera format',
  'kli(k|kk) for (at|å) (redigere|tilføje|legge til)|rediger.*(master|stil|typografi)',
  'muokkaa.*(perustyyl|tyyli|otsik|tekst)|lisää.*napsauttamalla',
  'kliknij.*(edytować|dodać)|edytuj.*(styl|wzorc)',
  'kliknutím|upravte (štýl|styl)',
  'kliknite.*(uredi|dodali)|uredite? (stil|slog)',
  'mintacím|mintaszöveg|mintaalcím',
  'clic pentru (a )?(edit|adăug)|editați stil',
  'образец (заголовка|подзаголовка|текста)|щелкните.*(правк|редакт|добав)',
  'зразок (заголовка|підзаголовка|тексту)|клацніть',
  'щракнете.*(редакт|добав)|кликните.*(уред|дод)',
  'κάντε κλικ|στυλ.*(υποδείγματος|κύριου|τίτλου)',
  'düzenlemek için|asıl (başlık|alt başlık|metin)|eklemek için tık',
  'muutke.*(laadi|stiil)|redigeerige|rediģēt šablon|spustel.*stili|ruoš\\. ',
  'egin klik|klik untuk (mengedit|menambah)|bấm.*(sửa|chỉnh sửa|thêm)',
  'انقر (ل|فوق)|לחץ (כדי|להוספת)|क्लिक करें|คลิกเพื่อ',
  'マスター? ?(タイトル|サブタイトル|テキスト).*(書式|編集)|クリックして.*(入力|編集|追加)',
  '마스터 (제목|부제목|텍스트).*편집|클릭하여.*(편집|추가|입력)',
  '(单击|點選|按一下|點擊|点击|單擊).*(编辑|編輯|添加|新增)|编辑母版|編輯母片',
]

const pattern = new RegExp(said.join('|'), 'i')

/** The words say only how to write there. */
export const isPrompt = (words: string) => words.length < 250 && pattern.test(words.replace(/\s+/g, ' '))
