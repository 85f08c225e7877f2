# Interface web para pessoas. Identificadores técnicos e conteúdo dos usuários ficam como estão.
